// negotiation.h: lays all connections at once, and lets them agree on who goes where.
#pragma once

namespace kdx {

// At first they lie across each other. A place that several of them want gets dearer from round to round, until those
// that can do without it have left. What is then still in conflict stays open. Never leaves fewer connections routed
// than before. After the first maze run only what is open takes part, and what lies in its way.
void NegotiateRoutes();

}  // namespace kdx
