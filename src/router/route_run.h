// route_run.h: the state of a routing run: what it routes, which pass works, and what has been counted.
#pragma once

#include <array>
#include <functional>

#include "boarddb/records.h"
#include "common/dates.h"

namespace kdx {

// The passes, by the number that a connection keeps as its routed-by code.
enum RoutePass {
  NoRoutePass = 0,
  PreRoutePass = 1,
  SmdStringerPass = 2,
  MemoryPass = 3,
  LineProbePass = 4,
  MazePass = 5,
  SmoothingPass = 6,
  MitrePass = 7,
  OutsideRouterPass = 8,
  SmdFanoutPass = 9,
};

// What a run is limited to. All empty: the whole board.
struct RouteFilter {
  kdx::Component* Component = nullptr;
  kdx::Net* Net = nullptr;
  bool SelectedComponents = false;  // those with the trace mark
};

struct CopperCounts {
  int Arcs = 0, Pads = 0, Tracks = 0, Vias = 0;
};
int CopperCounts::*CountOf(RecordKind kind);  // of tracks, vias or arcs

struct RouteMoment {
  TimeOfDay Time;
  CalendarDate Date;
};

struct RouteRun {
  RouteFilter Filter;
  int Pass = NoRoutePass;
  int PassRun = 0;  // of the maze and smoothing passes, which run several times; 0 is none of them

  kdx::Net* CommonNet = nullptr;  // one whose tracks are as wide as those of most connections

  int HorizontalLayer = 0, VerticalLayer = 0;          // the pair being tried
  std::array<int, BottomLayer + 1> LayerPartner = {};  // the other layer of a blind or buried via; 0 is none
  bool Routed = false;                                 // the connection being worked on is complete
  bool IsTakenBack = false;                            // the run: the board is as it was before

  int Connections = 0, RoutedConnections = 0;  // of the board
  int Contested = 0;                           // of the routed ones: that lie across others for now
  int RoutedInPass = 0, FailedInPass = 0;
  CopperCounts InPass{}, InRun{};
  RouteMoment RunStart{}, PassStart{};
};
extern RouteRun routeRun;

// Filled by the status window, the last one only while the user wants to see the cell map: it runs before each search.
struct RouteRunSlots {
  std::function<void()> Open, Refresh, Close, ShowCells;
};
extern RouteRunSlots routeRunSlots;
void RefreshRouteStatus();

bool IsConnectionChosen(const Connection* connection);           // by the filter
bool ConnectionPassesRouteFilter(const Connection* connection);  // chosen, or ripped up
bool NetPassesRouteFilter(const Net* net);
bool RunIsFiltered();
bool AnyLayerHasDirection();
bool IsRoutingLayer(int layer);  // a signal layer with a direction

// The pairs of blind and buried vias, from the settings.
void FillLayerPartners();

RouteMoment GetRouteMoment();
void CountConnections();   // those of the board and the routed ones among them
int CountRoutedPercent();  // of all connections, in whole percent

}  // namespace kdx
