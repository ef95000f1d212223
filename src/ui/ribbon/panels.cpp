/*
 * Turns tables of command names into the ribbon's permanent tabs. "Home" has its own table, which
 * spells out the full form, the compact form and the menu of each panel; the other tabs give only
 * an ordered list of commands per panel, and their forms are derived from that order. Both kinds
 * go through `tools_of`, which looks up each name, and through `make`, which builds the panels
 * that ribbon.cpp measures, shrinks and draws. The result is built on the first call of
 * `ribbon_tabs` and then kept, so the tools it points to must outlive it.
 */
#include "ui/ribbon/panels.h"

#include <algorithm>

#include "base/text.h"

// Lists the tools in each panel of the ribbon, by the names of their commands.
namespace quv::ui {
namespace {

/// A panel of the tab "Home". Its tools are listed separately for the full and the compact form of
/// the panel. Panels with the most needed tools have a low `shrink_priority`, so they shrink last.
struct HomePanel {
    std::string_view title;
    // Ribbon.cpp shrinks the highest number first: "View" with 9 gives way before "Clipboard" with
    // 8, and "Layers" with 0 comes last.
    int shrink_priority;
    std::string_view icon;
    // Without `compact`, a panel goes straight from full to a button, unless its controls have a
    // narrower version. In that case the compact form shows those controls alone, without tools.
    WrittenTools full, compact = {};
    // This is the whole menu below the panel, in menu order. Nothing is merged in from `full` or
    // `compact`, so a tool added there must be added here too.
    std::string_view all;
    const PanelControls* controls = nullptr;
};
// The order here is the order on the ribbon. Where a list is split over two literals, the first
// must end with a space, or the names on both sides would join into one.
constexpr HomePanel home[]{
    {.title = "Draw",
     .shrink_priority = 2,
     .icon = "line",
     .full = {.large = "LINE PLINE CIRCLE ARC", .icons = "RECTANG ELLIPSE HATCH"},
     .compact = {.lines = "LINE PLINE CIRCLE ARC", .icons = "RECTANG ELLIPSE HATCH"},
     .all = "LINE PLINE CIRCLE ARC POINT DONUT PTYPE XLINE RAY RECTANG POLYGON ELLIPSE SPLINE "
            "ELLIPSEARC REVCLOUD BREAKLINE HATCH GRADIENT BOUNDARY HATCHEDIT WIPEOUT"},
    {.title = "Modify",
     .shrink_priority = 3,
     .icon = "move",
     .full = {.lines = "MOVE COPY STRETCH ROTATE MIRROR SCALE TRIM FILLET ARRAYRECT",
              .icons = "ERASE EXPLODE OFFSET"},
     .compact = {.lines = "MOVE COPY STRETCH ROTATE MIRROR SCALE",
                 .icons = "TRIM FILLET ARRAYRECT ERASE EXPLODE OFFSET"},
     .all = "MOVE COPY ROTATE SCALE MIRROR STRETCH ALIGN TRIM EXTEND FILLET CHAMFER OFFSET JOIN "
            "BREAK BREAKATPOINT LENGTHEN PEDIT ARRAYRECT ARRAYPOLAR ARRAYPATH ARRAYEDIT ERASE "
            "OVERKILL EXPLODE REVERSE DRAWORDER TEXTTOFRONT HATCHTOBACK"},
    {.title = "Annotation",
     .shrink_priority = 4,
     .icon = "mtext",
     .full = {.large = "MTEXT DIM", .lines = "DIMLINEAR MLEADER TABLE"},
     .compact = {.large = "MTEXT", .icons = "DIMLINEAR MLEADER TABLE"},
     .all = "MTEXT TEXT DIMLINEAR MLEADER TABLE STYLE DIMSTYLE"},
    {.title = "Layers",
     .shrink_priority = 0,
     .icon = "layerprops",
     .full = {.large = "LAYER"},
     .all = "LAYER LAYISO LAYUNISO LAYMCUR LAYOFF LAYON LAYLCK LAYULK LAYFRZ LAYTHW LAYMCH",
     .controls = &layer_controls},
    {.title = "Block",
     .shrink_priority = 5,
     .icon = "insert",
     .full = {.large = "INSERT", .lines = "BLOCK BEDIT WBLOCK"},
     .compact = {.large = "INSERT", .icons = "BLOCK BEDIT WBLOCK"},
     .all = "INSERT PASTEBLOCK BLOCK BEDIT WBLOCK BCLOSE"},
    {.title = "Properties",
     .shrink_priority = 1,
     .icon = "matchprop",
     .full = {.large = "MATCHPROP"},
     .all = "MATCHPROP SETBYLAYER LWDISPLAY LTSCALE LIST",
     .controls = &property_controls},
    {.title = "Groups",
     .shrink_priority = 6,
     .icon = "group",
     .full = {.large = "GROUP", .icons = "UNGROUP GROUPEDIT PICKSTYLE"},
     .all = "GROUP UNGROUP GROUPEDIT PICKSTYLE"},
    {.title = "Utilities",
     .shrink_priority = 7,
     .icon = "ruler",
     .full = {.large = "MEASUREGEOM", .lines = "ID QSELECT SELECTALL"},
     .compact = {.large = "MEASUREGEOM", .icons = "ID QSELECT SELECTALL"},
     .all = "MEASUREGEOM DIST AREA ID LIST QSELECT SELECTALL SELECTSIMILAR QUICKCALC"},
    {.title = "Clipboard",
     .shrink_priority = 8,
     .icon = "paste",
     .full = {.large = "PASTECLIP", .icons = "CUTCLIP COPYCLIP"},
     .all = "PASTECLIP PASTEORIG PASTEBLOCK CUTCLIP COPYCLIP COPYBASE"},
    {.title = "View",
     .shrink_priority = 9,
     .icon = "layout",
     .full = {.large = "ZOOM_E", .lines = "PAN ZOOM REGEN"},
     .compact = {.large = "ZOOM_E", .icons = "PAN ZOOM REGEN"},
     .all = "ZOOM_E ZOOM ZOOM_I ZOOM_O PAN REGEN"},
};

/// A panel of a permanent tab other than "Home". The first tool in `shown` gets a large button, and
/// the others get small buttons beside it. The tools in `more` are only in the menu below the
/// panel.
struct PlainPanel {
    // `shown` must name at least one command, because `make` takes the panel's icon and large
    // button from the first.
    std::string_view title, shown, more = {};
};
struct PlainTab {
    std::string_view name;
    std::vector<PlainPanel> panels;
};
const std::vector<PlainTab>& plain_tabs() {
    static const std::vector<PlainTab> tabs{
        {"Insert",
         {{"Block", "INSERT PASTEBLOCK"},
          {"Block Definition", "BLOCK BEDIT WBLOCK BCLOSE"},
          {"Reference", "XATTACH XREF"},
          {"Import", "DXFIN PDFIMPORT"},
          {"Data", "DATALINK"},
          {"Linking & Extraction", "DATAEXTRACTION"},
          {"Location", "GEOGRAPHICLOCATION"}}},
        {"Annotate",
         {{"Text", "MTEXT TEXT STYLE", "TEXTEDIT FIND TCASE"},
          {"Dimensions", "DIMLINEAR DIMALIGNED DIMANGULAR DIMRADIUS DIMDIAMETER",
           "DIMARC DIMJOGGED DIMORDINATE DIMCONTINUE DIMBASELINE DIMSTYLE"},
          {"Centerlines", "CENTERMARK"},
          {"Leaders", "MLEADER"},
          {"Tables", "TABLE"},
          {"Markup", "REVCLOUD MLEADER"},
          {"Annotation Scaling", "DIMSCALE"}}},
        {"Parametric",
         {{"Geometric", "GCCOINCIDENT GCPARALLEL GCTANGENT"},
          {"Dimensional", "DCLINEAR DCRADIUS DCANGULAR"},
          {"Manage", "PARAMETERS"}}},
        {"View",
         {{"Viewport Tools", "UCSICON NAVVCUBE NAVBAR"},
          {"Model Viewports", "VPORTS VIEW ZOOM_E"},
          {"Palettes", "PROPERTIES LAYER QUICKCALC"},
          {"Interface", "CLEANSCREEN"},
          {"Navigate", "ZOOM_E ZOOM ZOOM_I ZOOM_O PAN", "REGEN"}}},
        {"Manage",
         {{"Action Recorder", "ACTRECORD ACTSTOP ACTPLAY"},
          {"Customization", "CUI DSETTINGS"},
          {"CAD Standards", "CHECKSTANDARDS"},
          {"Cleanup", "PURGE OVERKILL AUDIT"},
          {"Drawing Utilities", "UNITS DSETTINGS PTYPE", "GRID SNAP OSNAP ISODRAFT"},
          {"Inquiry", "DIST AREA LIST ID",
           "MEASUREGEOM DIVIDE MEASURE ISOLATEOBJECTS HIDEOBJECTS UNISOLATEOBJECTS QSELECT "
           "SELECTALL"}}},
        {"Output",
         {{"Plot", "PLOT PUBLISH PREVIEW PAGESETUP"},
          {"Export to DWF/PDF", "EXPORTPDF DWFOUT EXPORTSVG EXPORTPNG EXPORTDXF"},
          {"Layout", "LAYOUT_NEW MVIEW VPSCALE", "LAYOUT MODEL"}}},
        {"Add-ins", {{"Applications", "APPLOAD"}}},
        {"Collaborate", {{"Share", "EXPORTPDF PUBLISH"}, {"Review", "REVCLOUD MLEADER"}}},
        {"Express Tools",
         {{"Text Tools", "TCASE"}, {"Draw Tools", "BREAKLINE"}, {"Modify Tools", "OVERKILL"}}},
    };
    return tabs;
}

// Looks up commands separated by spaces and keeps their order and any duplicates. `panel` is
// handed on to the lookup; the panels of "Home" leave it empty.
Tools tools_of(std::string_view commands, std::string_view panel = {}) {
    Tools found;
    for (const std::string_view command : split(commands, ' ')) {
        // Skips empty pieces, so an empty list gives no tools and a doubled space does no harm.
        if (!command.empty()) found.push_back(tools::find(command, panel));
    }
    return found;
}

RibbonPanel make(const HomePanel& panel) {
    // These values are matched by position to the fields of `RibbonPanel`, whose order differs
    // from `HomePanel`. Swapping the full and compact tools would still compile.
    return {panel.title,         panel.icon,     tools_of(panel.full), tools_of(panel.compact),
            tools_of(panel.all), panel.controls, panel.shrink_priority};
}

// Derives all forms from the order of the commands. "Text" shows MTEXT as a large button with TEXT
// and STYLE beside it; its compact form has all three as small buttons in one column, and its menu
// adds TEXTEDIT, FIND and TCASE. The priority stays 0 for each such panel, so the rightmost
// shrinks first.
RibbonPanel make(const PlainPanel& panel) {
    const Tools shown = tools_of(panel.shown, panel.title);
    RibbonPanel made{.title = panel.title, .all = shown};
    std::ranges::copy(tools_of(panel.more, panel.title), std::back_inserter(made.all));
    made.icon = shown.front()->icon;
    // With a single command, such as "TABLE", the range after the first is empty and only the
    // large button remains.
    made.full = {.large = {shown.front()}, .lines = {shown.begin() + 1, shown.end()}};
    made.compact = {.lines = shown};
    return made;
}

// Accepts the array of "Home" as well as the vectors of the other tabs; the type of the element
// picks the matching `make` for the panel.
template <class Panels>
RibbonTab make(std::string_view name, const Panels& panels) {
    RibbonTab tab{.name = name};
    for (const auto& panel : panels) tab.panels.push_back(make(panel));
    return tab;
}

}  // namespace

PanelTools tools_of(const WrittenTools& written) {
    return {tools_of(written.large), tools_of(written.lines), tools_of(written.icons)};
}

const std::vector<RibbonTab>& ribbon_tabs() {
    static const auto all = [] {
        std::vector<RibbonTab> tabs{make("Home", home)};
        // "Home" has index 0 and the plain tabs follow in table order, so "Insert" is 1. The
        // interface state stores the open tab as such an index, so reordering changes which tab a
        // stored number means.
        for (const PlainTab& plain : plain_tabs()) tabs.push_back(make(plain.name, plain.panels));
        return tabs;
    }();
    return all;
}

}  // namespace quv::ui
