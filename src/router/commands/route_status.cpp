// route_status.cpp: the window that shows how a routing run gets on.
#include "router/commands/route_status.h"

#include <algorithm>
#include <memory>

#include "boarddb/statistics.h"
#include "common/messages.h"
#include "common/program_dialog.h"
#include "common/progress.h"
#include "common/strings.h"
#include "common/text_lookups.h"
#include "platform/event_loop.h"
#include "router/commands/cell_view.h"
#include "router/route_run.h"

namespace kdx {

namespace {

// Shows the figures of a routing run in a window and lets the user stop it. InitRouteStatus fills
// three slots of the run: opening creates the window, refreshing updates it if it exists, closing
// destroys it. The counts are read afresh from routeRun at each refresh, which comes from the slot
// and from the window's own timer.
constexpr int refreshInterval = 1000;  // milliseconds

class TRouteStatus : public TProgramDialog {
 public:
  TRouteStatus() : TProgramDialog("ROUTE_STATUS") {
    OnClick(ButtonCancel, [] {
      // Once the work is being stopped, another click asks nothing.
      if (!IsWorkStopped() && ConfirmAbort()) StopWork();
    });
    OnKey('M', ToggleCellView);
    timer_ = StartTimer(refreshInterval, [this] { Refresh(); });
  }
  // The callback holds `this`, so the timer mustn't outlive the window.
  ~TRouteStatus() override { StopTimer(timer_); }

  void Refresh() {
    const RouteMoment now = GetRouteMoment(), &start = routeRun.RunStart;
    Put(302, FormatTime(ElapsedTime(start.Time, now.Time, start.Date, now.Date)));
    // 40 routed with 3 contested show as 37; the figure never falls below 0.
    const int routed = std::max(routeRun.RoutedConnections - routeRun.Contested, 0);
    Put(101, LongToStr(routed) + "/" + LongToStr(routeRun.Connections) + "  " +
                 PadLeftTo(FormatFixed(ShareInPercent(routed, routeRun.Connections), 2), 5) + "%");
    if (routeRun.Pass != NoRoutePass)
      Put(301, (routeRun.PassRun ? LongToStr(routeRun.PassRun) + " : " : "") + GetRoutePassName(routeRun.Pass));
    Put(102, LongToStr(routeRun.RoutedInPass));
    Put(103, LongToStr(routeRun.FailedInPass));
    Put(201, LongToStr(routeRun.InRun.Arcs));
    Put(202, LongToStr(routeRun.InRun.Tracks));
    Put(203, LongToStr(routeRun.InRun.Vias));
  }

 private:
  void Put(int id, const std::string& text) {
    if (GetText(id) != text) SetText(id, text);
  }

  int timer_;
};

std::unique_ptr<TRouteStatus> window;

}  // namespace

void InitRouteStatus() {
  routeRunSlots.Open = [] {
    window = std::make_unique<TRouteStatus>();
    window->Refresh();
    window->Show();
    RepaintWindows();
  };
  routeRunSlots.Refresh = [] {
    if (window) window->Refresh();
  };
  routeRunSlots.Close = [] {
    // Else the cell view would still be on in the next run.
    if (routeRunSlots.ShowCells) ToggleCellView();
    window.reset();
  };
}

}  // namespace kdx
