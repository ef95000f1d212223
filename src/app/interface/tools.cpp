/*
 * Holds the table of tools for the ribbon and the search, and answers lookups by command.
 * `tools::all` copies the constant table once and adds shortcuts. The other lookups build on that
 * copy: by command, by command and ribbon panel, and by the family of variants behind one button.
 * Each lookup table is a local static, built at the first call and not changed later, so the
 * references and pointers handed out stay valid while the program runs. A command missing from the
 * main table yields a null pointer, an empty icon or an empty list.
 */
#include "app/interface/tools.h"

#include <iterator>
#include <unordered_map>

#include "app/input/command_table.h"
#include "app/input/shortcuts.h"
#include "base/text.h"

namespace quv {
namespace {

// clang-format off
/// The value of `Tool::enabled` for a tool that shows in its panel, but starts nothing.
constexpr bool not_built = false;
// The rows with this tooltip also end in `not_built`, which makes `Tool::explained` return this
// sentence alone, without label and shortcut. A tool that gets built must lose both and take a
// tooltip of its own.
constexpr std::string_view not_here = "Unavailable in the native 2D edition.";

// Each row gives command, icon, label and tooltip, and `not_built` where it applies. Shortcuts are
// absent, since `tools::all` adds them. The command is the key of the lookups and must stand here
// once: of two equal rows, `tools::find` would return the later one, while `tools::all` would list
// both. It has no "|", which marks a variant in `families`. Commands named in `panel_tooltips`,
// and those before the "|" in `families`, need a row here, because the code that reads these
// tables dereferences the found tool.
constexpr Tool every_tool[] = {
    // Tools that draw lines and curves
    {"LINE", "line", "Line", "Creates straight line segments."},
    {"PLINE", "pline", "Polyline", "Creates a 2D polyline, a single object of connected segments."},
    {"CIRCLE", "circle", "Circle", "Creates a circle from a center point and radius."},
    {"ARC", "arc", "Arc", "Creates an arc through three points."},
    {"POINT", "point", "Multiple Points", "Creates point objects."},
    {"DONUT", "donut", "Donut", "Creates a filled circle or a wide ring."},
    {"PTYPE", "ptype", "Point Style", "Specifies the display style and size of point objects."},
    {"XLINE", "xline", "Construction Line", "Creates a line of infinite length."},
    {"RAY", "ray", "Ray", "Creates a line that starts at a point and continues to infinity."},
    // Tools that draw shapes
    {"RECTANG", "rect", "Rectangle", "Creates a rectangular polyline."},
    {"POLYGON", "polygon", "Polygon", "Creates an equilateral closed polyline."},
    {"ELLIPSE", "ellipse", "Ellipse", "Creates an ellipse."},
    {"SPLINE", "spline", "Spline Fit", "Creates a smooth curve through or near points."},
    {"ELLIPSEARC", "ellipsearc", "Elliptical Arc", "Creates an elliptical arc."},
    {"REVCLOUD", "revcloud", "Revision Cloud", "Creates or modifies a revision cloud."},
    {"BREAKLINE", "breakline", "Breakline Symbol", "Creates a polyline with a breakline symbol."},
    // Tools for hatches and other areas
    {"HATCH", "hatch", "Hatch", "Fills an enclosed area with a hatch pattern."},
    {"GRADIENT", "gradient", "Gradient", "Fills an enclosed area with a gradient fill."},
    {"BOUNDARY", "boundary", "Boundary", "Creates a polyline from an enclosed area."},
    {"HATCHEDIT", "hatch", "Edit Hatch", "Modifies an existing hatch or fill."},
    {"WIPEOUT", "wipeout", "Wipeout", "Creates a polygon that masks objects behind it."},
    // Ribbon panel "Modify"
    {"MOVE", "move", "Move", "Moves objects a specified distance in a specified direction."},
    {"COPY", "copy", "Copy", "Copies objects a specified distance in a specified direction."},
    {"ROTATE", "rotate", "Rotate", "Rotates objects around a base point."},
    {"SCALE", "scale", "Scale", "Enlarges or reduces objects, keeping their proportions."},
    {"MIRROR", "mirror", "Mirror", "Creates a mirrored copy of objects."},
    {"STRETCH", "stretch", "Stretch", "Stretches objects crossed by a selection window."},
    {"ALIGN", "align", "Align", "Aligns objects with other objects."},
    {"TRIM", "trim", "Trim", "Trims objects to meet the edges of other objects."},
    {"EXTEND", "extend", "Extend", "Extends objects to meet the edges of other objects."},
    {"FILLET", "fillet", "Fillet", "Rounds the edges of objects."},
    {"CHAMFER", "chamfer", "Chamfer", "Bevels the edges of objects."},
    {"OFFSET", "offset", "Offset", "Creates concentric circles, parallel lines and parallel curves."},
    {"JOIN", "join", "Join", "Joins similar objects to form a single object."},
    {"BREAK", "break", "Break", "Breaks the selected object between two points."},
    {"BREAKATPOINT", "breakatpoint", "Break at Point", "Breaks the selected object at a point."},
    {"LENGTHEN", "lengthen", "Lengthen", "Changes the length of objects."},
    {"PEDIT", "pedit", "Edit Polyline", "Edits polylines."},
    {"ARRAYRECT", "array", "Rectangular Array", "Distributes copies in rows and columns."},
    {"ARRAYPOLAR", "arraypolar", "Polar Array", "Distributes copies evenly around a center point."},
    {"ARRAYPATH", "arraypath", "Path Array", "Distributes copies evenly along a path."},
    {"ARRAYEDIT", "arrayedit", "Edit Array", "Edits associative arrays."},
    {"ERASE", "erase", "Erase", "Removes objects from a drawing."},
    {"OVERKILL", "overkill", "Delete Duplicate Objects", "Removes duplicate or overlapping objects."},
    {"EXPLODE", "explode", "Explode", "Breaks a compound object into its component objects."},
    {"REVERSE", "reverse", "Reverse", "Reverses the vertices of lines, polylines and splines."},
    {"DRAWORDER", "draworder", "Draw Order", "Changes the draw order of objects."},
    {"TEXTTOFRONT", "texttofront", "Bring Text to Front", "Brings text and dimensions in front of other objects."},
    {"HATCHTOBACK", "hatchtoback", "Send Hatches to Back", "Sends hatches behind other objects."},
    // Ribbon panel "Text"
    {"MTEXT", "mtext", "Multiline Text", "Creates a multiline text object."},
    {"TEXT", "text", "Single Line", "Creates single-line text objects."},
    {"STYLE", "textstyle", "Text Style", "Creates, modifies or sets named text styles."},
    {"TEXTEDIT", "textedit", "Edit Text", "Edits a text object or a table cell."},
    {"FIND", "find", "Find Text", "Finds and replaces text."},
    {"TCASE", "tcase", "Change Text Case", "Changes the case of selected text."},
    // Ribbon panel "Dimensions"
    {"DIMLINEAR", "dim", "Linear", "Creates a linear dimension."},
    {"DIMALIGNED", "dimal", "Aligned", "Creates an aligned linear dimension."},
    {"DIMANGULAR", "dimangular", "Angular", "Creates an angular dimension."},
    {"DIMRADIUS", "dimrad", "Radius", "Creates a radius dimension for a circle or an arc."},
    {"DIMDIAMETER", "dimdia", "Diameter", "Creates a diameter dimension for a circle or an arc."},
    {"DIMARC", "dimarc", "Arc Length", "Creates an arc length dimension."},
    {"DIMJOGGED", "dimjogged", "Jogged", "Creates jogged radius dimensions."},
    {"DIMORDINATE", "dimordinate", "Ordinate", "Creates ordinate dimensions."},
    {"DIMCONTINUE", "dimcontinue", "Continue", "Creates a dimension that starts from an extension line of a previous dimension."},
    {"DIMBASELINE", "dimbaseline", "Baseline", "Creates a dimension from the baseline of the previous dimension."},
    {"DIMSTYLE", "dimstyle", "Dimension Style", "Creates and modifies dimension styles."},
    // Ribbon panel "Centerlines"
    {"CENTERMARK", "centermark", "Center Mark", "Creates a center mark at the center of circles and arcs."},
    // Ribbon panel "Leaders"
    {"MLEADER", "mleader", "Multileader", "Creates a multileader object."},
    // Ribbon panel "Tables"
    {"TABLE", "table", "Table", "Creates an empty table object."},
    // Ribbon panel "Annotation Scaling"
    {"DIMSCALE", "dimscale", "Overall Dimension Scale", "Sets the overall dimension scale. Use the status bar for annotation scale."},
    // Ribbon panel "Block"
    {"INSERT", "insert", "Insert", "Inserts a block or drawing."},
    {"PASTEBLOCK", "pasteblock", "Paste as Block", "Pastes copied objects as a block."},
    // Ribbon panel "Block Definition"
    {"BLOCK", "block", "Create Block", "Creates a block definition from selected objects."},
    {"BEDIT", "bedit", "Block Editor", "Opens a block definition in the Block Editor."},
    {"WBLOCK", "wblock", "Write Block", "Writes objects or a block to a new drawing file."},
    {"BCLOSE", "bclose", "Close Block Editor", "Closes the Block Editor."},
    // Ribbon panel "Reference"
    {"XATTACH", "insert", "Attach", "Attaches model space from a DXF or quvCAD drawing as a cached reference."},
    {"XREF", "block", "External References", "Lists, reloads or binds attached drawings."},
    // Ribbon panel "Import"
    {"DXFIN", "open", "Import DXF", "Opens a DXF as a drawing."},
    {"PDFIMPORT", "pdf", "PDF Import", "Imports a PDF page as editable vector outlines. Text and raster images are skipped."},
    // Ribbon panel "Data"
    {"DATALINK", "table", "Data Link", "Creates or updates a linked table from a CSV file."},
    // Ribbon panel "Linking & Extraction"
    {"DATAEXTRACTION", "list", "Extract Data", "Exports drawing and layout object properties to CSV."},
    // Ribbon panel "Location"
    {"GEOGRAPHICLOCATION", "id", "Set Location", "Stores latitude and longitude at a drawing reference point."},
    // Ribbon panel "Layers"
    {"LAYER", "layerprops", "Layer Properties", "Manages layers and layer properties."},
    {"LAYISO", "layiso", "Isolate", "Hides or locks all layers except those of the selected objects."},
    {"LAYUNISO", "layuniso", "Unisolate", "Restores layers hidden or locked by LAYISO."},
    {"LAYMCUR", "laymcur", "Make Current", "Sets the current layer to that of a selected object."},
    {"LAYOFF", "layoff", "Off", "Turns off the layer of a selected object."},
    {"LAYON", "layon", "Turn All Layers On", "Turns on all layers in the drawing."},
    {"LAYLCK", "laylck", "Lock", "Locks the layer of a selected object."},
    {"LAYULK", "layulk", "Unlock", "Unlocks the layer of a selected object."},
    {"LAYFRZ", "layfrz", "Freeze", "Freezes the layer of selected objects."},
    {"LAYTHW", "laythw", "Thaw All Layers", "Thaws all layers in the drawing."},
    {"LAYMCH", "laymch", "Match Layer", "Changes the layer of objects to match a destination layer."},
    // Ribbon panel "Groups"
    {"GROUP", "group", "Group", "Creates a group of selected objects."},
    {"UNGROUP", "ungroup", "Ungroup", "Disassociates the objects of a group."},
    {"GROUPEDIT", "groupedit", "Group Edit", "Adds or removes objects from a group, or renames it."},
    {"PICKSTYLE", "group", "Group Selection On/Off", "Turns group selection on or off."},
    // Ribbon panel "Properties"
    {"MATCHPROP", "matchprop", "Match Properties", "Applies the properties of a selected object to other objects."},
    {"SETBYLAYER", "setbylayer", "Set to ByLayer", "Changes object properties to ByLayer."},
    {"LWDISPLAY", "lwt", "Show/Hide Lineweight", "Turns the display of lineweights on or off."},
    {"LTSCALE", "ltscale", "Linetype Scale", "Sets the global linetype scale factor."},
    // Ribbon panel "Viewport Tools"
    {"UCSICON", "isodraft", "UCS Icon", "Shows or hides the UCS icon."},
    {"NAVBAR", "zwin", "Navigation Bar", "Shows or hides the navigation bar."},
    {"NAVVCUBE", "mview", "ViewCube", not_here, not_built},
    // Ribbon panel "Model Viewports"
    {"VPORTS", "mview", "Viewport Configuration", "Splits model space into two or four independently zoomable viewports."},
    {"VIEW", "zwin", "Named Views", "Saves, restores and deletes named views in this drawing."},
    {"ZOOM_E", "zext", "Zoom Extents", "Fits the model in the active view."},
    // Ribbon panel "Palettes"
    {"PROPERTIES", "properties", "Properties", "Controls properties of existing objects."},
    {"QUICKCALC", "calculator", "QuickCalc", "Opens the QuickCalc calculator."},
    // Ribbon panel "Interface"
    {"CLEANSCREEN", "sb_full", "Clean Screen", "Hides the ribbon and palettes to show more of the drawing."},
    // Ribbon panel "Navigate"
    {"ZOOM", "zwin", "Zoom Window", "Zooms to display an area specified by a rectangular window."},
    {"ZOOM_I", "zin", "Zoom In", "Zooms in to increase the apparent size of objects."},
    {"ZOOM_O", "zout", "Zoom Out", "Zooms out to decrease the apparent size of objects."},
    {"PAN", "move", "Pan", "Moves the view."},
    {"REGEN", "regen", "Regen", "Regenerates the entire drawing."},
    // Ribbon panel "Action Recorder"
    {"ACTRECORD", "status", "Record", "Records completed drawing commands for playback in this session."},
    {"ACTSTOP", "status", "Stop", "Stops recording drawing commands."},
    {"ACTPLAY", "regen", "Play", "Replays the recorded drawing commands at their original coordinates."},
    // Ribbon panel "Customization"
    {"CUI", "dsettings", "User Interface", "Chooses which commands appear on the Quick Access Toolbar."},
    {"DSETTINGS", "dsettings", "Drafting Settings", "Configures drafting aids."},
    // Ribbon panel "CAD Standards"
    {"CHECKSTANDARDS", "audit", "Check Standards", "Checks layers and named styles against another quvCAD drawing."},
    // Ribbon panel "Cleanup"
    {"PURGE", "purge", "Purge", "Removes unused items, such as block definitions and layers."},
    {"AUDIT", "audit", "Audit", "Evaluates the integrity of a drawing and corrects some errors."},
    // Ribbon panel "Drawing Utilities"
    {"UNITS", "units", "Units", "Controls coordinate and angle display formats and precision."},
    {"GRID", "sb_grid", "Grid", "Displays a grid pattern in the current viewport."},
    {"SNAP", "sb_snap", "Snap", "Restricts cursor movement to specified intervals."},
    {"OSNAP", "sb_osnap", "Object Snap", "Sets running object snap modes."},
    {"ISODRAFT", "isodraft", "Isometric Drafting", "Sets the isometric plane."},
    // Ribbon panel "Inquiry"
    {"DIST", "dist", "Distance", "Measures the distance and angle between two points."},
    {"AREA", "area", "Area", "Calculates the area and perimeter of objects or of defined areas."},
    {"LIST", "list", "List", "Displays property data for selected objects."},
    {"ID", "id", "ID Point", "Displays the coordinate values of a location."},
    {"MEASUREGEOM", "measuregeom", "Measure", "Measures the distance, radius, angle or area of selected objects."},
    {"DIVIDE", "divide", "Divide", "Places evenly spaced points along an object."},
    {"MEASURE", "measure", "Measure Along", "Places points at measured intervals along an object."},
    {"ISOLATEOBJECTS", "isolate", "Isolate Objects", "Displays selected objects and hides all others."},
    {"HIDEOBJECTS", "hide", "Hide Objects", "Hides selected objects."},
    {"UNISOLATEOBJECTS", "unisolate", "End Object Isolation", "Displays objects hidden by Isolate or Hide."},
    {"QSELECT", "qselect", "Quick Select", "Creates a selection set based on filtering criteria."},
    {"SELECTALL", "selall", "Select All", "Selects all objects."},
    // Ribbon panel "Plot"
    {"PLOT", "plot", "Plot", "Plots a drawing to a PDF, SVG or PNG file."},
    {"PUBLISH", "plot", "Batch Plot", "Publishes selected layouts to a multi-page PDF."},
    {"PREVIEW", "zwin", "Preview", "Previews the sheet before plotting."},
    {"PAGESETUP", "pagesetup", "Page Setup Manager", "Controls the page layout and paper size of each layout."},
    // Ribbon panel "Export to DWF/PDF"
    {"EXPORTPDF", "pdf", "Export to PDF", "Exports the drawing or a layout to a PDF file."},
    {"DWFOUT", "dxf", "Export to DWF", not_here, not_built},
    {"EXPORTSVG", "svg", "Export to SVG", "Exports the drawing to a scalable vector file."},
    {"EXPORTPNG", "png", "Export to PNG", "Exports the drawing to a raster image."},
    {"EXPORTDXF", "dxf", "Export to DXF", "Exports the drawing to an R12 DXF file."},
    // Ribbon panel "Layout"
    {"LAYOUT_NEW", "layout", "New Layout", "Creates a new layout tab."},
    {"MVIEW", "mview", "Viewports", "Creates layout viewports."},
    {"VPSCALE", "vpscale", "Viewport Scale", "Sets the scale of a layout viewport."},
    {"LAYOUT", "layout", "Layout Options", "Creates and modifies drawing layout tabs."},
    {"MODEL", "zext", "Model Space", "Switches to the Model tab."},
    // Ribbon panel "Geometric"
    {"GCCOINCIDENT", "line", "Coincident", "Moves a line endpoint, circle center or point to a reference point."},
    {"GCPARALLEL", "line", "Parallel", "Keeps the second line parallel to the first."},
    {"GCTANGENT", "fillet", "Tangent", "Keeps a circle tangent to a reference line."},
    // Ribbon panel "Dimensional"
    {"DCLINEAR", "dim", "Linear", "Controls line length."},
    {"DCRADIUS", "dimrad", "Radius", "Controls a circle or arc radius."},
    {"DCANGULAR", "dimangular", "Angular", "Sets the directed angle between lines."},
    // Ribbon panel "Manage"
    {"PARAMETERS", "list", "Parameters Manager", "Lists, edits and deletes drawing constraints."},
    // Ribbon panel "Applications"
    {"APPLOAD", "open", "Load Application", not_here, not_built},
    // Tools that are in none of the ribbon panels named above
    {"SELECT", "selall", "Select Objects", "Pick objects or use a selection window, then press Enter."},
    {"PICKADD", "group", "Toggle PICKADD", "Controls whether each pick adds to or replaces the selection."},
    {"RECOVER", "recover", "Recover", "Opens drawing recovery."},
    {"GROUPBOX", "groupbox", "Group Bounding Box", "Toggles group bounding boxes."},
    {"SELECTSIMILAR", "qselect", "Select Similar", "Selects objects that match the properties of the selected objects."},
    {"PASTECLIP", "paste", "Paste", "Place copied objects at a picked point."},
    {"PASTEORIG", "paste", "Paste to Original Coordinates", "Paste objects at their original coordinates."},
    {"COPYCLIP", "copyclip", "Copy Clip", "Copy selected objects to the clipboard."},
    {"COPYBASE", "copyclip", "Copy with Base Point", "Copy objects with a chosen base point."},
    {"CUTCLIP", "cut", "Cut", "Cut selected objects to the clipboard."},
    {"DIM", "dim", "Dimension", "Create a dimension using selected geometry."},
    {"ACCOUNT", "account", "Account", "Open your quvCAD account page."},
    {"STATUS", "status", "Status", "Open the quvCAD status page."},
    {"SURVEY", "survey", "Send feedback", "Rate quvCAD and send feedback."},
    {"WHATSNEW", "whatsnew", "What's new", "See what changed in quvCAD."},
    {"NEW", "new", "New", "Creates a new drawing."},
    {"OPEN", "open", "Open", "Opens an existing drawing file."},
    {"SAVE", "save", "Save", "Saves the drawing."},
    {"SAVEAS", "saveas", "Save As", "Saves a copy of the drawing under a new file name."},
    {"UNDO", "undo", "Undo", "Undoes the last step."},
    {"REDO", "redo", "Redo", "Redoes the last undone step."},
    {"STRESS", "stress", "Performance Test", "Generates geometry for a performance test."},
    {"OPTIONS", "dsettings", "Options", "Changes display, drawing and interface settings."},
    {"HELP", "list", "Help", "Lists all commands."},
    {"DESELECT", "selall", "Deselect All", "Clears the selection."},
    {"HATCHADD", "hatch", "Add Hatch Areas", "Adds areas to a hatch by points inside them."},
    {"HATCHADDSEL", "hatch", "Add Hatch Objects", "Adds closed objects to a hatch as boundaries."},
    {"HATCHREMOVE", "hatch", "Remove Hatch Areas", "Removes areas from a hatch."},
    {"HATCHRECREATE", "hatch", "Recreate Hatch Boundary", "Draws polylines along the boundaries of a hatch."},
    {"HATCHORIGIN", "hatch", "Set Hatch Origin", "Moves the point at which a hatch pattern begins."},
    {"HATCHMATCH", "hatch", "Match Hatch", "Copies the settings of one hatch to another."},
    {"ARRAY", "array", "Array", "Repeats objects in rows, around a point or along a path."},
    {"PLOTWINDOW", "plot", "Plot Window", "Picks the area to plot."},
    {"MSPACE", "mview", "Work in Viewport", "Edits model space inside a viewport of the layout."},
    {"PSPACE", "layout", "Back to Layout", "Returns from a viewport to the layout."},
    {"QUICKPROPERTIES", "properties", "Quick Properties", "Shows or hides the quick properties."},
};

/// The tooltip of a tool in one panel of the ribbon. A tool that stands in several panels may have
/// a different tooltip in each.
struct PanelTooltip {
    // `panel` is compared letter for letter with the name that the caller passes. If a panel of
    // the ribbon is renamed, it must be renamed here, too, or its tools silently get their general
    // tooltips.
    std::string_view panel, command, tooltip;
};
// Only the tooltip depends on the panel: "REVCLOUD" in "Review" reads "Draws a revision cloud.",
// while in a panel without a row it reads "Creates or modifies a revision cloud." Label, icon and
// shortcut come from the main table in both cases. If two rows had the same panel and command, the
// first would win.
constexpr PanelTooltip panel_tooltips[] = {
    {"Markup", "REVCLOUD", "Draws a revision cloud."},
    {"Markup", "MLEADER", "Adds a leader to a markup."},
    {"Navigate", "ZOOM_E", "Zooms to display the maximum extents of all objects."},
    {"Drawing Utilities", "DSETTINGS", "Sets grid and snap, polar and object snap tracking and object snap modes."},
    {"Share", "EXPORTPDF", "Exports a PDF for review."},
    {"Share", "PUBLISH", "Publishes selected layouts."},
    {"Review", "REVCLOUD", "Draws a revision cloud."},
    {"Review", "MLEADER", "Adds a leader."},
    {"Text Tools", "TCASE", "Changes the case of text."},
    {"Draw Tools", "BREAKLINE", "Creates a breakline symbol."},
    {"Modify Tools", "OVERKILL", "Removes duplicate objects."},
};
// clang-format on

struct Variant {
    // Either a command of `every_tool`, or such a command followed by "|" and a variant, as in
    // "CIRCLE|2P". Only the part before the "|" is looked up, but the whole text becomes the
    // command of the resulting tool.
    std::string_view command;
    // The new label holds only within the family: "ARC" is "3-Point" there, but stays "Arc" in
    // `tools::all`. "ELLIPSEARC" sets none and keeps "Elliptical Arc".
    std::string_view label = {};  // replaces the label of the tool, if not empty
};
/// Tools that share one button of the ribbon. The button has the command of the first one.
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

// Makes full tools out of a family, in its order, by copying each from the main table and
// overriding what the variant changes. "CIRCLE|3P" takes icon and tooltip from "CIRCLE", but gets
// the label "3-Point" and no shortcut. The plain "CIRCLE" in the same family becomes "Center,
// Radius" and keeps its shortcut.
std::vector<Tool> tools_of(const std::vector<Variant>& family) {
    std::vector<Tool> all;
    for (const Variant& variant : family) {
        // "CIRCLE|2P" is split into "CIRCLE" and "2P", and the first part is looked up. That part
        // must have a row in `every_tool`, as a null result would be dereferenced here. `tool` is
        // a copy, so the changes below don't reach the shared table.
        Tool tool = *tools::find(split(variant.command, '|').front());
        // Puts back the suffix that the lookup left out. Without it, "CIRCLE|2P" and "CIRCLE|3P"
        // would both carry the plain command and start the same thing.
        tool.command = variant.command;
        if (!variant.label.empty()) tool.label = variant.label;
        // A shortcut starts the usual form of the command, and not this variant.
        if (variant.command.find('|') != std::string_view::npos) tool.shortcut = {};
        all.push_back(tool);
    }
    return all;
}

}  // namespace

// Returns label and shortcut on the first line and the tooltip on the second. A tool that isn't
// enabled gives its tooltip alone, since there is nothing that a shortcut could start: for
// "NAVVCUBE" the result is just the sentence in `not_here`.
std::string Tool::explained() const {
    return enabled ? message("{}  {}\n{}", label, shortcut, tooltip) : std::string(tooltip);
}

// Returns the tools in the order of `every_tool`, each with its shortcut. The work is done at the
// first call, and later calls return the same vector. `tools::find` relies on this, as it keeps
// pointers to the elements.
const std::vector<Tool>& tools::all() {
    static const auto with_shortcuts = [] {
        // The table is `constexpr` and can't take the shortcuts, so they go into a copy.
        std::vector<Tool> tools(std::begin(every_tool), std::end(every_tool));
        for (Tool& tool : tools) {
            // What `shortcuts::of` returns takes precedence, and the short form of the command
            // only fills the gap. Neither function may call `tools::all` or `tools::find` in turn:
            // the static above is still being initialized, and entering its initialization again
            // from the same thread is undefined behavior.
            tool.shortcut = shortcuts::of(tool.command);
            if (tool.shortcut.empty()) tool.shortcut = commands::short_form(tool.command);
        }
        return tools;
    }();
    return with_shortcuts;
}

// Looks up a tool by its exact command. Letter case counts, and variants such as "CIRCLE|2P"
// aren't found, since only the commands of `every_tool` are keys. An unknown command gives null.
// The pointer leads to an element of `tools::all`, so the caller may keep it, but doesn't own it.
const Tool* tools::find(std::string_view command) {
    static const auto by_command = [] {
        // The keys are views of string literals in `every_tool`, so they outlive the map.
        std::unordered_map<std::string_view, const Tool*> found;
        // `all` returns a reference and `tool` is one, too, so the stored address is that of the
        // lasting element. With a copy in either place, the pointers would dangle.
        for (const Tool& tool : all()) found[tool.command] = &tool;
        return found;
    }();
    const auto found = by_command.find(command);
    return found == by_command.end() ? nullptr : found->second;
}

// Finds the tool as one panel of the ribbon shows it. A matching row in `panel_tooltips` gives a
// copy of the tool with the panel's own tooltip; otherwise the result is that of `find(command)`,
// which may be null. One command can thus lead to different objects: `find("TCASE", "Text Tools")`
// and `find("TCASE")` return different pointers. So compare tools by command and not by address.
const Tool* tools::find(std::string_view command, std::string_view panel) {
    static const auto tools_of_panels = [] {
        // Runs parallel to `panel_tooltips`: element `i` belongs to row `i`. If a row were skipped
        // here, the rows after it would get the wrong tools.
        std::vector<Tool> tools;
        for (const PanelTooltip& row : panel_tooltips) {
            // This is the overload with one parameter, which has a static of its own, so the
            // initialization that is running here isn't entered again. The result is dereferenced,
            // so each command in `panel_tooltips` must be in `every_tool`.
            tools.push_back(*find(row.command));
            tools.back().tooltip = row.tooltip;
        }
        return tools;
    }();
    for (std::size_t i = 0; i < tools_of_panels.size(); ++i) {
        // Neither value is enough by itself: "Markup" has two rows, and "REVCLOUD" stands in both
        // "Markup" and "Review".
        if (panel_tooltips[i].panel == panel && panel_tooltips[i].command == command)
            return &tools_of_panels[i];
    }
    // Without a row for the panel, the general tooltip applies: "MLEADER" in "Leaders" reads
    // "Creates a multileader object."
    return find(command);
}

// Callers need no check for null, as an unknown command gives an empty view. That includes
// variants: for "CIRCLE|2P", pass "CIRCLE" to get the icon.
std::string_view tools::icon_of(std::string_view command) {
    const Tool* tool = find(command);
    return tool ? tool->icon : std::string_view();
}

// Returns the tools that share the button of a command, with the button's own tool first. Only the
// first command of a family is a key: "TRIM" gives Trim and Extend, but "EXTEND" gives an empty
// list, as does a command without a family. So "ELLIPSEARC" can stand in two families, those of
// "ARC" and "ELLIPSE", without a conflict.
const std::vector<Tool>& tools::variants(std::string_view command) {
    // `families` consists of vectors and is filled at program start, not at compile time like the
    // `constexpr` tables. So the first call must come after the globals of this file are
    // initialized, and not from the initializer of a global elsewhere.
    static const auto by_command = [] {
        std::unordered_map<std::string_view, std::vector<Tool>> found;
        // A family must not be empty, as its first command becomes the key. No two may begin with
        // the same command, or the later one would replace the earlier one.
        for (const auto& family : families) found[family.front().command] = tools_of(family);
        return found;
    }();
    // The function returns a reference, so the empty list has to outlive the call.
    static const std::vector<Tool> none;
    const auto found = by_command.find(command);
    return found == by_command.end() ? none : found->second;
}

}  // namespace quv
