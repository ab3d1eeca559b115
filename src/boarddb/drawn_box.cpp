// drawn_box.cpp: what a repaint must cover when a record has changed.
#include "boarddb/drawn_box.h"

#include "boarddb/connection.h"
#include "boarddb/extents.h"
#include "boarddb/walks.h"

namespace kdx {

// Joins the boxes of what a record shows into one area to repaint. Pads and vias grow by their
// masks and plane clearance, and pads, components, nodes and nets also bring in the connections
// that belong to them. A kind that draws nothing gives nowhereDrawn.
WorldBox GetDrawnBox(Record* record) {
  // This box is inside out, so the first union simply yields the box that is added.
  WorldBox area = nowhereDrawn;
  const auto cover = [&](const WorldBox& box) { area = UnionBox(area, box); };
  const auto coverConnection = [&](const Connection* connection) {
    // A connection is a straight line, so the two pad centres span its box. A missing pad is left
    // out.
    for (const Pad* pad : {GetConnectionPadA(connection), GetConnectionPadB(connection)})
      if (pad) cover({pad->X, pad->Y, pad->X, pad->Y});
  };
  switch (record->Kind) {
    case RecordKind::Pad: {
      auto* pad = static_cast<Pad*>(record);
      // The 0 keeps negative expansions from shrinking the box: -4, 6 and 10 grow it by 10, while
      // -4, -2 and 0 leave it alone.
      cover(GrowBox(GetPadIndexBox(pad),
                    std::max({0, pad->SolderMaskExpansion, pad->PasteMaskExpansion, pad->PlaneClearance})));
      ForEachConnectionOfPad(pad, coverConnection);
      break;
    }
    case RecordKind::Via: {
      auto* via = static_cast<Via*>(record);
      cover(GrowBox(GetViaIndexBox(via), std::max({0, via->SolderMaskExpansion, via->PlaneClearance})));
      break;
    }
    case RecordKind::Component: {
      auto* part = static_cast<Component*>(record);
      cover(GetOwnBox(part));
      for (TextString* text : {part->Designator, part->Comment})
        if (text) cover(GetStringIndexBox(text));
      ForEachConnectionOfComponent(part, coverConnection);
      break;
    }
    case RecordKind::Connection: coverConnection(static_cast<Connection*>(record)); break;
    case RecordKind::Node: ForEachConnectionOfNode(static_cast<NetNode*>(record), coverConnection); break;
    case RecordKind::Net: ForEachConnectionInList(coverConnection, static_cast<Net*>(record)->Connections); break;
    case RecordKind::Polygon: cover(GetOwnBox(static_cast<Polygon*>(record))); break;
    case RecordKind::Track:
    case RecordKind::String:
    case RecordKind::Fill:
    case RecordKind::Arc: cover(GetIndexBox(static_cast<PrimitiveHeader*>(record))); break;
    default: break;
  }
  return area;
}

}  // namespace kdx
