#include "app/interface/tools.h"

#include <algorithm>
#include <iterator>
#include <unordered_map>

#include "app/input/app_commands.h"
#include "base/text.h"

namespace quv {
namespace {

// clang-format off
constexpr Tool every_tool[] = {
    // Lines & Curves
    {"LINE", "line", "Line", "L", "Creates straight line segments."},
    {"PLINE", "pline", "Polyline", "PL", "Creates a 2D polyline, a single object of connected segments."},
    {"CIRCLE", "circle", "Circle", "C", "Creates a circle from a center point and radius."},
    {"ARC", "arc", "Arc", "A", "Creates an arc through three points."},
    {"POINT", "point", "Multiple Points", "PO", "Creates point objects."},
    {"DONUT", "donut", "Donut", "", "Creates a filled circle or a wide ring."},
    {"PTYPE", "ptype", "Point Style", "", "Specifies the display style and size of point objects."},
    {"XLINE", "xline", "Construction Line", "XL", "Creates a line of infinite length."},
    {"RAY", "ray", "Ray", "", "Creates a line that starts at a point and continues to infinity."},
    // Shapes
    {"RECTANG", "rect", "Rectangle", "REC", "Creates a rectangular polyline."},
    {"POLYGON", "polygon", "Polygon", "POL", "Creates an equilateral closed polyline."},
    {"ELLIPSE", "ellipse", "Ellipse", "EL", "Creates an ellipse."},
    {"SPLINE", "spline", "Spline Fit", "SPL", "Creates a smooth curve through or near points."},
    {"ELLIPSEARC", "ellipsearc", "Elliptical Arc", "", "Creates an elliptical arc."},
    {"REVCLOUD", "revcloud", "Revision Cloud", "REV", "Creates or modifies a revision cloud."},
    {"BREAKLINE", "breakline", "Breakline Symbol", "", "Creates a polyline with a breakline symbol."},
    // Hatch
    {"HATCH", "hatch", "Hatch", "H", "Fills an enclosed area with a hatch pattern."},
    {"GRADIENT", "gradient", "Gradient", "GD", "Fills an enclosed area with a gradient fill."},
    {"BOUNDARY", "boundary", "Boundary", "BO", "Creates a polyline from an enclosed area."},
    {"HATCHEDIT", "hatch", "Edit Hatch", "HE", "Modifies an existing hatch or fill."},
    {"WIPEOUT", "wipeout", "Wipeout", "", "Creates a polygon that masks objects behind it."},
    // Modify
    {"MOVE", "move", "Move", "M", "Moves objects a specified distance in a specified direction."},
    {"COPY", "copy", "Copy", "CO", "Copies objects a specified distance in a specified direction."},
    {"ROTATE", "rotate", "Rotate", "RO", "Rotates objects around a base point."},
    {"SCALE", "scale", "Scale", "SC", "Enlarges or reduces objects, keeping their proportions."},
    {"MIRROR", "mirror", "Mirror", "MI", "Creates a mirrored copy of objects."},
    {"STRETCH", "stretch", "Stretch", "S", "Stretches objects crossed by a selection window."},
    {"ALIGN", "align", "Align", "AL", "Aligns objects with other objects."},
    {"TRIM", "trim", "Trim", "TR", "Trims objects to meet the edges of other objects."},
    {"EXTEND", "extend", "Extend", "EX", "Extends objects to meet the edges of other objects."},
    {"FILLET", "fillet", "Fillet", "F", "Rounds the edges of objects."},
    {"CHAMFER", "chamfer", "Chamfer", "CHA", "Bevels the edges of objects."},
    {"OFFSET", "offset", "Offset", "O", "Creates concentric circles, parallel lines and parallel curves."},
    {"JOIN", "join", "Join", "J", "Joins similar objects to form a single object."},
    {"BREAK", "break", "Break", "BR", "Breaks the selected object between two points."},
    {"BREAKATPOINT", "breakatpoint", "Break at Point", "", "Breaks the selected object at a point."},
    {"LENGTHEN", "lengthen", "Lengthen", "LEN", "Changes the length of objects."},
    {"PEDIT", "pedit", "Edit Polyline", "PE", "Edits polylines."},
    {"ARRAYRECT", "array", "Rectangular Array", "", "Distributes copies in rows and columns."},
    {"ARRAYPOLAR", "arraypolar", "Polar Array", "", "Distributes copies evenly around a center point."},
    {"ARRAYPATH", "arraypath", "Path Array", "", "Distributes copies evenly along a path."},
    {"ARRAYEDIT", "arrayedit", "Edit Array", "", "Edits associative arrays."},
    {"ERASE", "erase", "Erase", "E", "Removes objects from a drawing."},
    {"OVERKILL", "overkill", "Delete Duplicate Objects", "", "Removes duplicate or overlapping objects."},
    {"EXPLODE", "explode", "Explode", "X", "Breaks a compound object into its component objects."},
    {"REVERSE", "reverse", "Reverse", "", "Reverses the vertices of lines, polylines and splines."},
    {"DRAWORDER", "draworder", "Draw Order", "DR", "Changes the draw order of objects."},
    {"TEXTTOFRONT", "texttofront", "Bring Text to Front", "", "Brings text and dimensions in front of other objects."},
    {"HATCHTOBACK", "hatchtoback", "Send Hatches to Back", "", "Sends hatches behind other objects."},
    // Text
    {"MTEXT", "mtext", "Multiline Text", "MT", "Creates a multiline text object."},
    {"TEXT", "text", "Single Line", "DT", "Creates single-line text objects."},
    {"STYLE", "textstyle", "Text Style", "ST", "Creates, modifies or sets named text styles."},
    {"TEXTEDIT", "textedit", "Edit Text", "ED", "Edits a text object or a table cell."},
    {"FIND", "find", "Find Text", "", "Finds and replaces text."},
    {"TCASE", "tcase", "Change Text Case", "", "Changes the case of selected text."},
    // Dimensions
    {"DIMLINEAR", "dim", "Linear", "DLI", "Creates a linear dimension."},
    {"DIMALIGNED", "dimal", "Aligned", "DAL", "Creates an aligned linear dimension."},
    {"DIMANGULAR", "dimangular", "Angular", "DAN", "Creates an angular dimension."},
    {"DIMRADIUS", "dimrad", "Radius", "DRA", "Creates a radius dimension for a circle or an arc."},
    {"DIMDIAMETER", "dimdia", "Diameter", "DDI", "Creates a diameter dimension for a circle or an arc."},
    {"DIMARC", "dimarc", "Arc Length", "DAR", "Creates an arc length dimension."},
    {"DIMJOGGED", "dimjogged", "Jogged", "DJO", "Creates jogged radius dimensions."},
    {"DIMORDINATE", "dimordinate", "Ordinate", "DOR", "Creates ordinate dimensions."},
    {"DIMCONTINUE", "dimcontinue", "Continue", "DCO", "Creates a dimension that starts from an extension line of a previous dimension."},
    {"DIMBASELINE", "dimbaseline", "Baseline", "DBA", "Creates a dimension from the baseline of the previous dimension."},
    {"DIMSTYLE", "dimstyle", "Dimension Style", "D", "Creates and modifies dimension styles."},
    // Centerlines
    {"CENTERMARK", "centermark", "Center Mark", "CM", "Creates a center mark at the center of circles and arcs."},
    // Leaders
    {"MLEADER", "mleader", "Multileader", "MLD", "Creates a multileader object."},
    // Tables
    {"TABLE", "table", "Table", "TB", "Creates an empty table object."},
    // Annotation Scaling
    {"DIMSCALE", "dimscale", "Overall Dimension Scale", "", "Sets the overall dimension scale. Use the status bar for annotation scale."},
    // Block
    {"INSERT", "insert", "Insert", "I", "Inserts a block or drawing."},
    {"PASTEBLOCK", "pasteblock", "Paste as Block", "", "Pastes copied objects as a block."},
    // Block Definition
    {"BLOCK", "block", "Create Block", "B", "Creates a block definition from selected objects."},
    {"BEDIT", "bedit", "Block Editor", "BE", "Opens a block definition in the Block Editor."},
    {"WBLOCK", "wblock", "Write Block", "W", "Writes objects or a block to a new drawing file."},
    {"BCLOSE", "bclose", "Close Block Editor", "", "Closes the Block Editor."},
    // Reference
    {"XATTACH", "insert", "Attach", "", "Attaches model space from a DXF or quvCAD drawing as a cached reference."},
    {"XREF", "block", "External References", "", "Lists, reloads or binds attached drawings."},
    // Import
    {"DXFIN", "open", "Import DXF", "", "Opens a DXF as a drawing."},
    {"PDFIMPORT", "pdf", "PDF Import", "", "Imports a PDF page as editable vector outlines. Text and raster images are skipped."},
    // Data
    {"DATALINK", "table", "Data Link", "", "Creates or updates a linked table from a CSV file."},
    // Linking & Extraction
    {"DATAEXTRACTION", "list", "Extract Data", "", "Exports drawing and layout object properties to CSV."},
    // Location
    {"GEOGRAPHICLOCATION", "id", "Set Location", "", "Stores latitude and longitude at a drawing reference point."},
    // Layers
    {"LAYER", "layerprops", "Layer Properties", "LA", "Manages layers and layer properties."},
    {"LAYISO", "layiso", "Isolate", "", "Hides or locks all layers except those of the selected objects."},
    {"LAYUNISO", "layuniso", "Unisolate", "", "Restores layers hidden or locked by LAYISO."},
    {"LAYMCUR", "laymcur", "Make Current", "", "Sets the current layer to that of a selected object."},
    {"LAYOFF", "layoff", "Off", "", "Turns off the layer of a selected object."},
    {"LAYON", "layon", "Turn All Layers On", "", "Turns on all layers in the drawing."},
    {"LAYLCK", "laylck", "Lock", "", "Locks the layer of a selected object."},
    {"LAYULK", "layulk", "Unlock", "", "Unlocks the layer of a selected object."},
    {"LAYFRZ", "layfrz", "Freeze", "", "Freezes the layer of selected objects."},
    {"LAYTHW", "laythw", "Thaw All Layers", "", "Thaws all layers in the drawing."},
    {"LAYMCH", "laymch", "Match Layer", "", "Changes the layer of objects to match a destination layer."},
    // Groups
    {"GROUP", "group", "Group", "G", "Creates a group of selected objects."},
    {"UNGROUP", "ungroup", "Ungroup", "", "Disassociates the objects of a group."},
    {"GROUPEDIT", "groupedit", "Group Edit", "", "Adds or removes objects from a group, or renames it."},
    {"PICKSTYLE", "group", "Group Selection On/Off", "", "Turns group selection on or off."},
    // Properties
    {"MATCHPROP", "matchprop", "Match Properties", "MA", "Applies the properties of a selected object to other objects."},
    {"SETBYLAYER", "setbylayer", "Set to ByLayer", "", "Changes object properties to ByLayer."},
    {"LWDISPLAY", "lwt", "Show/Hide Lineweight", "", "Turns the display of lineweights on or off."},
    {"LTSCALE", "ltscale", "Linetype Scale", "LTS", "Sets the global linetype scale factor."},
    // Viewport Tools
    {"UCSICON", "isodraft", "UCS Icon", "", "Shows or hides the UCS icon."},
    {"NAVBAR", "zwin", "Navigation Bar", "", "Shows or hides the navigation bar."},
    // Model Viewports
    {"VPORTS", "mview", "Viewport Configuration", "", "Splits model space into two or four independently zoomable viewports."},
    {"VIEW", "zwin", "Named Views", "", "Saves, restores and deletes named views in this drawing."},
    {"ZOOM_E", "zext", "Zoom Extents", "", "Fits the model in the active view."},
    // Palettes
    {"PROPERTIES", "properties", "Properties", "Ctrl+1", "Controls properties of existing objects."},
    {"QUICKCALC", "calculator", "QuickCalc", "Ctrl+8", "Opens the QuickCalc calculator."},
    // Interface
    {"CLEANSCREEN", "sb_full", "Clean Screen", "Ctrl+0", "Hides the ribbon and palettes to show more of the drawing."},
    // Navigate
    {"ZOOM", "zwin", "Zoom Window", "Z", "Zooms to display an area specified by a rectangular window."},
    {"ZOOM_I", "zin", "Zoom In", "", "Zooms in to increase the apparent size of objects."},
    {"ZOOM_O", "zout", "Zoom Out", "", "Zooms out to decrease the apparent size of objects."},
    {"PAN", "move", "Pan", "P", "Moves the view."},
    {"REGEN", "regen", "Regen", "RE", "Regenerates the entire drawing."},
    // Action Recorder
    {"ACTRECORD", "status", "Record", "", "Records completed drawing commands for playback in this session."},
    {"ACTSTOP", "status", "Stop", "", "Stops recording drawing commands."},
    {"ACTPLAY", "regen", "Play", "", "Replays the recorded drawing commands at their original coordinates."},
    // Customization
    {"CUI", "dsettings", "User Interface", "", "Chooses which commands appear on the Quick Access Toolbar."},
    {"DSETTINGS", "dsettings", "Drafting Settings", "DS", "Configures drafting aids."},
    // CAD Standards
    {"CHECKSTANDARDS", "audit", "Check Standards", "", "Checks layers and named styles against another quvCAD drawing."},
    // Cleanup
    {"PURGE", "purge", "Purge", "PU", "Removes unused items, such as block definitions and layers."},
    {"AUDIT", "audit", "Audit", "", "Evaluates the integrity of a drawing and corrects some errors."},
    // Drawing Utilities
    {"UNITS", "units", "Units", "UN", "Controls coordinate and angle display formats and precision."},
    {"GRID", "sb_grid", "Grid", "F7", "Displays a grid pattern in the current viewport."},
    {"SNAP", "sb_snap", "Snap", "F9", "Restricts cursor movement to specified intervals."},
    {"OSNAP", "sb_osnap", "Object Snap", "OS", "Sets running object snap modes."},
    {"ISODRAFT", "isodraft", "Isometric Drafting", "F5", "Sets the isometric plane."},
    // Inquiry
    {"DIST", "dist", "Distance", "DI", "Measures the distance and angle between two points."},
    {"AREA", "area", "Area", "AA", "Calculates the area and perimeter of objects or of defined areas."},
    {"LIST", "list", "List", "LI", "Displays property data for selected objects."},
    {"ID", "id", "ID Point", "", "Displays the coordinate values of a location."},
    {"MEASUREGEOM", "measuregeom", "Measure", "MEA", "Measures the distance, radius, angle or area of selected objects."},
    {"DIVIDE", "divide", "Divide", "DIV", "Places evenly spaced points along an object."},
    {"MEASURE", "measure", "Measure Along", "ME", "Places points at measured intervals along an object."},
    {"ISOLATEOBJECTS", "isolate", "Isolate Objects", "", "Displays selected objects and hides all others."},
    {"HIDEOBJECTS", "hide", "Hide Objects", "", "Hides selected objects."},
    {"UNISOLATEOBJECTS", "unisolate", "End Object Isolation", "", "Displays objects hidden by Isolate or Hide."},
    {"QSELECT", "qselect", "Quick Select", "QSE", "Creates a selection set based on filtering criteria."},
    {"SELECTALL", "selall", "Select All", "Ctrl+A", "Selects all objects."},
    // Plot
    {"PLOT", "plot", "Plot", "Ctrl+P", "Plots a drawing to a PDF, SVG or PNG file."},
    {"PUBLISH", "plot", "Batch Plot", "", "Publishes selected layouts to a multi-page PDF."},
    {"PREVIEW", "zwin", "Preview", "", "Previews the sheet before plotting."},
    {"PAGESETUP", "pagesetup", "Page Setup Manager", "", "Controls the page layout and paper size of each layout."},
    // Export to DWF/PDF
    {"EXPORTPDF", "pdf", "Export to PDF", "", "Exports the drawing or a layout to a PDF file."},
    {"EXPORTSVG", "svg", "Export to SVG", "", "Exports the drawing to a scalable vector file."},
    {"EXPORTPNG", "png", "Export to PNG", "", "Exports the drawing to a raster image."},
    {"EXPORTDXF", "dxf", "Export to DXF", "", "Exports the drawing to an R12 DXF file."},
    // Layout
    {"LAYOUT_NEW", "layout", "New Layout", "", "Creates a new layout tab."},
    {"MVIEW", "mview", "Viewports", "MV", "Creates layout viewports."},
    {"VPSCALE", "vpscale", "Viewport Scale", "", "Sets the scale of a layout viewport."},
    {"LAYOUT", "layout", "Layout Options", "LO", "Creates and modifies drawing layout tabs."},
    {"MODEL", "zext", "Model Space", "", "Switches to the Model tab."},
    // Geometric
    {"GCCOINCIDENT", "line", "Coincident", "", "Moves a line endpoint, circle center or point to a reference point."},
    {"GCPARALLEL", "line", "Parallel", "", "Keeps the second line parallel to the first."},
    {"GCTANGENT", "fillet", "Tangent", "", "Keeps a circle tangent to a reference line."},
    // Dimensional
    {"DCLINEAR", "dim", "Linear", "", "Controls line length."},
    {"DCRADIUS", "dimrad", "Radius", "", "Controls a circle or arc radius."},
    {"DCANGULAR", "dimangular", "Angular", "", "Sets the directed angle between lines."},
    // Manage
    {"PARAMETERS", "list", "Parameters Manager", "", "Lists, edits and deletes drawing constraints."},
    // On no panel of their own
    {"SELECT", "selall", "Select Objects", "", "Pick objects or use a selection window, then press Enter."},
    {"PICKADD", "group", "Toggle PICKADD", "", "Controls whether each pick adds to or replaces the selection."},
    {"RECOVER", "recover", "Recover", "", "Opens drawing recovery."},
    {"GROUPBOX", "groupbox", "Group Bounding Box", "", "Toggles group bounding boxes."},
    {"SELECTSIMILAR", "qselect", "Select Similar", "", "Selects objects that match the properties of the selected objects."},
    {"PASTECLIP", "paste", "Paste", "Ctrl+V", "Place copied objects at a picked point."},
    {"PASTEORIG", "paste", "Paste to Original Coordinates", "", "Paste objects at their original coordinates."},
    {"COPYCLIP", "copyclip", "Copy Clip", "Ctrl+C", "Copy selected objects to the clipboard."},
    {"COPYBASE", "copyclip", "Copy with Base Point", "Ctrl+Shift+C", "Copy objects with a chosen base point."},
    {"CUTCLIP", "cut", "Cut", "Ctrl+X", "Cut selected objects to the clipboard."},
    {"DIM", "dim", "Dimension", "", "Create a dimension using selected geometry."},
    {"ACCOUNT", "account", "Account", "", "Open your quvCAD account page."},
    {"STATUS", "status", "Status", "", "Open the quvCAD status page."},
    {"SURVEY", "survey", "Send feedback", "", "Rate quvCAD and send feedback."},
    {"WHATSNEW", "whatsnew", "What's new", "", "See what changed in quvCAD."},
    {"NEW", "new", "New", "Ctrl+N", "Creates a new drawing."},
    {"OPEN", "open", "Open", "Ctrl+O", "Opens an existing drawing file."},
    {"SAVE", "save", "Save", "Ctrl+S", "Saves the drawing."},
    {"SAVEAS", "saveas", "Save As", "Ctrl+Shift+S", "Saves a copy of the drawing under a new file name."},
    {"UNDO", "undo", "Undo", "Ctrl+Z", "Takes back the last step."},
    {"REDO", "redo", "Redo", "Ctrl+Y", "Repeats the step that was taken back."},
    {"STRESS", "stress", "Performance Test", "", "Generates geometry for a performance test."},
};
// clang-format on

struct Variant {
    std::string_view command;
    std::string_view label = {};  // where it differs from that of the tool
};
const std::vector<Variant> families[] = {
    {{"ARC", "3-Point"}, {"ELLIPSEARC"}},
    {{"TRIM"}, {"EXTEND"}},
    {{"HATCH"}, {"GRADIENT"}, {"BOUNDARY"}},
    {{"MTEXT"}, {"TEXT"}},
    {{"CIRCLE", "Center, Radius"}, {"CIRCLE|2P", "2-Point"}, {"CIRCLE|3P", "3-Point"}, {"DONUT"}},
    {{"FILLET"}, {"CHAMFER"}},
    {{"RECTANG"}, {"POLYGON"}, {"REVCLOUD"}},
    {{"ELLIPSE", "Center"}, {"ELLIPSEARC"}},
    {{"COPYCLIP"}, {"COPYBASE"}},
    {{"ARRAYRECT"}, {"ARRAYPATH"}, {"ARRAYPOLAR"}},
    {{"DIMLINEAR"},
     {"DIMALIGNED"},
     {"DIMANGULAR"},
     {"DIMARC"},
     {"DIMRADIUS"},
     {"DIMDIAMETER"},
     {"DIMJOGGED"},
     {"DIMORDINATE"}},
    {{"PASTECLIP"}, {"PASTEBLOCK"}, {"PASTEORIG"}},
};

std::vector<Tool> tools_of(const std::vector<Variant>& family) {
    std::vector<Tool> all;
    for (const Variant& variant : family) {
        const Tool* known = tools::find(split(variant.command, '|').front());
        if (!known) continue;
        Tool tool = *known;
        tool.command = variant.command;
        if (!variant.label.empty()) tool.label = variant.label;
        all.push_back(tool);
    }
    if (all.size() < 2) all.clear();
    return all;
}

}  // namespace

std::string Tool::explained() const { return message("{}  {}\n{}", label, shortcut, tooltip); }

const std::vector<Tool>& tools::all() {
    static const auto usable = [] {
        std::vector<Tool> tools;
        std::ranges::copy_if(every_tool, std::back_inserter(tools), can_start, &Tool::command);
        return tools;
    }();
    return usable;
}

const Tool* tools::find(std::string_view command) {
    static const auto by_command = [] {
        std::unordered_map<std::string_view, const Tool*> found;
        for (const Tool& tool : all()) found[tool.command] = &tool;
        return found;
    }();
    const auto found = by_command.find(command);
    return found == by_command.end() ? nullptr : found->second;
}

std::string_view tools::icon_of(std::string_view command) {
    const Tool* tool = find(command);
    return tool ? tool->icon : std::string_view();
}

const std::vector<Tool>& tools::variants(std::string_view command) {
    static const auto by_command = [] {
        std::unordered_map<std::string_view, std::vector<Tool>> found;
        for (const auto& family : families) found[family.front().command] = tools_of(family);
        return found;
    }();
    static const std::vector<Tool> none;
    const auto found = by_command.find(command);
    return found == by_command.end() ? none : found->second;
}

}  // namespace quv
