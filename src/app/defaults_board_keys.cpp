// defaults_board_keys.cpp: the keys for the view, routing, clearances and planes.
#include "app/defaults_keys.h"
#include "app/memory_monitor.h"
#include "boarddb/settings.h"
#include "common/options.h"
#include "common/units.h"
#include "view/layer_colours.h"

namespace kdx {

namespace {

// Ties bracketed keys of the defaults file to functions that transfer their values to and from the
// settings. One function serves both directions: the same calls on DefaultsValues hand over the
// current values when writing and fill them in when reading, and Reading() marks the steps that
// belong to reading alone. Most rows reach straight into the live settings by reference, so what
// is read takes effect there at once. The two tables are handed out separately because the writer
// puts other lists between them.
ViewSettings& View() { return Options->SavedViewSettings; }

// Limits are applied after reading only, so writing never alters the setting. A negative value
// becomes 0, but one that is too large falls back to 5 mils and not to the limit: 1200 mils gives
// 5, while exactly 1000 stays.
template <auto field>
void Clearance(DefaultsValues& v) {
  Length& clearance = GetDesignRuleSettings().*field;
  v.Line(OldMils{clearance});
  if (!v.Reading()) return;
  if (clearance < 0) clearance = 0;
  if (clearance > Mil(1000)) clearance = Mil(5);
}

void LayerSettings(DefaultsValues& v) {
  // Layers count from 1, and a line is tied to its layer by position alone, so the order must not
  // change.
  for (int layer = 1; layer <= displayLayerCount; ++layer) {
    Colour colour = GetLayerColour(layer);
    bool& visible = View().LayerVisible[layer];
    // Two words on a line mean the colour is one number, followed by the visibility; otherwise the
    // colour is read as separate parts. The words are counted before Line takes them, and writing
    // always uses the parts.
    if (v.Reading() && v.CountWords() == 2)
      v.Line(colour, visible);
    else
      v.Line(ColourParts{colour}, visible);
    // The colour was read into a copy and must be stored, unlike visible, which refers to the
    // setting itself. The mask keeps the low 24 bits: 0x01FF8040 becomes 0xFF8040.
    if (v.Reading()) SetLayerColour(layer, colour & 0xFFFFFF);
  }
}

// The order of rows is the order in the written file. Reading looks keys up by name, so rows can
// move without making older files unreadable, but renaming a key cuts it off from them.
const DefaultsKey boardKeys[] = {
    {"[Layer Settings]", LayerSettings},
    {"[Snap Grid]",
     [](DefaultsValues& v) {
       v.Line(Scientific{View().SnapGrid, true});
       v.Line(View().SnapGridImperial);
     }},
    {"[Display Units]", [](DefaultsValues& v) { v.Line(View().DisplayImperial); }},
    {"[Visible Grids]",
     [](DefaultsValues& v) {
       // Four lines follow in a fixed order: each grid's size and then its own unit flag.
       v.Line(Scientific{View().VisibleGrid1, true});
       v.Line(View().VisibleGrid1Imperial);
       v.Line(Scientific{View().VisibleGrid2, true});
       v.Line(View().VisibleGrid2Imperial);
     }},
    {"[Custom Colors]",
     [](DefaultsValues& v) {
       for (Colour& colour : CustomColours) v.Line(ColourParts{colour});
     }},
    {"[Internal Plane Nets]",
     [](DefaultsValues& v) {
       for (std::string& name : Options->InternalPlaneNetNames) v.Text(name);
     }},
    {"[Route Track]", OneLength<GetRouterSettings, &RouterSettings::TrackWidth>},
    {"[Route Via Size]", OneLength<GetRouterSettings, &RouterSettings::ViaSize>},
    {"[Route Via Hole]", OneLength<GetRouterSettings, &RouterSettings::ViaHole>},
    {"[Route Arc Radius]", OneLength<GetRouterSettings, &RouterSettings::ArcRadius>},
    {"[Route Fixed Arc Radius]", OneValue<GetRouterSettings, &RouterSettings::FixedRadius>},
    {"[Route Miter With Arcs]", OneValue<GetRouterSettings, &RouterSettings::UseArcs>},
    {"[Route Grid]",
     [](DefaultsValues& v) {
       v.Line(Scientific{GetRouterSettings().RouteGrid, true});
     }},
    {"[Arc Clear]", Clearance<&DesignRuleSettings::ArcClearance>},
    {"[Fill Clear]", Clearance<&DesignRuleSettings::FillClearance>},
    {"[Pad Clear]", Clearance<&DesignRuleSettings::PadClearance>},
    {"[Text Clear]", Clearance<&DesignRuleSettings::TextClearance>},
    {"[Track Clear]", Clearance<&DesignRuleSettings::TrackClearance>},
    {"[Via Clear]", Clearance<&DesignRuleSettings::ViaClearance>},
    {"[BackPlane Horizontal Tracks]", OneValue<GetPolygonPourSettings, &PolygonPourSettings::HatchHorizontal>},
    {"[BackPlane Vertical Tracks]", OneValue<GetPolygonPourSettings, &PolygonPourSettings::HatchVertical>},
    {"[BackPlane Remove Dead Copper]", OneValue<GetPolygonPourSettings, &PolygonPourSettings::RemoveDeadCopper>},
    {"[BackPlane Connect To Net]", OneValue<GetPolygonPourSettings, &PolygonPourSettings::ConnectToNet>},
    {"[BackPlane Use Octagons]", OneValue<GetPolygonPourSettings, &PolygonPourSettings::SurroundWithOctagons>},
    {"[BackPlane Use Fills]", OneValue<GetPolygonPourSettings, &PolygonPourSettings::HatchAsFills>},
    {"[BackPlane Pour Over Same Net]", OneValue<GetPolygonPourSettings, &PolygonPourSettings::PourOverSameNet>},
    {"[BackPlane Grid Size]", OneLength<GetPolygonPourSettings, &PolygonPourSettings::GridSize>},
    {"[BackPlane Track Size]", OneLength<GetPolygonPourSettings, &PolygonPourSettings::TrackWidth>},
};

// Same rules as boardKeys; these keys are written last, just ahead of the list of boards.
const DefaultsKey runKeys[] = {
    {"[Maze Route Passes]", OneValue<GetRouterSettings, &RouterSettings::MazePasses>},
    {"[Smooth Route Passes]", OneValue<GetRouterSettings, &RouterSettings::SmoothingPasses>},
    {"[Route Passes]",
     [](DefaultsValues& v) {
       RouterSettings& r = GetRouterSettings();
       // Entries works on one numbered range, so the separate flags are gathered here first; when
       // writing, they supply the values. An index is the entry's number in the file, so 7 must
       // stay AddArcs and 8 PassSmdFanout.
       std::array<bool, 9> passes = {r.PassPreRoute,  r.PassSmd,   r.PassMemory, r.PassLineProbe, r.PassMaze,
                                     r.PassSmoothing, r.PassMitre, r.AddArcs,    r.PassSmdFanout};
       v.Entries(passes, 0, 8);
       // Copied back in the same order as gathered above; a flag added to one list alone would
       // shift or lose a setting.
       r.PassPreRoute = passes[0];
       r.PassSmd = passes[1];
       r.PassMemory = passes[2];
       r.PassLineProbe = passes[3];
       r.PassMaze = passes[4];
       r.PassSmoothing = passes[5];
       r.PassMitre = passes[6];
       r.AddArcs = passes[7];
       r.PassSmdFanout = passes[8];
     }},
    {"[Route Layers]", [](DefaultsValues& v) { v.Entries(GetRouterSettings().LayerDirection, 1, 16); }},
    {"[Route Hugging]",
     [](DefaultsValues& v) { v.Line(GetRouterSettings().HuggingBefore, GetRouterSettings().HuggingAfter); }},
    {"[Route Smooth Pre-Routes]", OneValue<GetRouterSettings, &RouterSettings::AnyAngleSmoothing>},
    {"[Memory Monitor - Resource]",
     [](DefaultsValues& v) { v.Line(TheMemoryMonitor.ResourceCheck, TheMemoryMonitor.ResourceThreshold); }},
    {"[Memory Monitor - Memory]",
     [](DefaultsValues& v) { v.Line(TheMemoryMonitor.MemoryCheck, TheMemoryMonitor.MemoryThreshold); }},
    {"[Memory Monitor - Frequency]", [](DefaultsValues& v) { v.Line(TheMemoryMonitor.CheckInterval); }},
};

}  // namespace

// The span refers to a static table, so it can be kept for as long as the program runs.
std::span<const DefaultsKey> ListBoardKeys() { return boardKeys; }
std::span<const DefaultsKey> ListRunKeys() { return runKeys; }

}  // namespace kdx
