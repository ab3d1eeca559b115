// route_changes.h: takes routes off the board so that they can come back.
#pragma once

#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

// Whether the router may take the copper of a connection off the board: not what is locked or was laid by hand, and not
// what this pass leaves alone.
bool MayRipUp(Connection* connection);
bool IsFixedCopper(const RoutedPrimitive* copper);  // locked or laid by hand
bool HasFixedCopper(Connection* connection);

// A change of routes that is tried: unless it is accepted, every connection is as before when the object ends. Undo
// hears of what was accepted only.
class RouteTrial {
 public:
  // `mustPay`: a search gives up where all that was included would get longer than before.
  explicit RouteTrial(bool mustPay = false) : mustPay_(mustPay) {}
  ~RouteTrial();
  RouteTrial(const RouteTrial&) = delete;
  RouteTrial& operator=(const RouteTrial&) = delete;

  // To be called before a connection gets copper.
  void Include(Connection* connection);
  void RipUp(Connection* connection);
  void MarkRouted(Connection* connection, int routedBy);
  void Accept();
  // When no fewer connections are routed than before, and none has lost its route that this run was not to work on.
  bool AcceptWithoutLoss();

  // By how much all that was included is shorter than before. A via counts as trackForVia (move_costs.h).
  double GetGain() const;
  // How long the way of a connection may be, counted in the same way; nothing where that does not matter.
  std::optional<double> GetRoomFor(const Connection* connection) const;

 private:
  struct Route {
    kdx::Connection* Connection;
    std::uint8_t Flags, RoutedBy;
    std::vector<RoutedPrimitive*> Copper;  // as it was, on the board or off it
  };
  Route& Find(Connection* connection);
  bool IsFormer(const RoutedPrimitive* piece) const { return former_.contains(piece); }
  void Remove(RoutedPrimitive* piece);

  const bool mustPay_;
  std::vector<Route> routes_;
  std::unordered_map<const Connection*, std::size_t> places_;  // among the routes
  std::unordered_set<const RoutedPrimitive*> former_;          // the copper of all of them
};

// While it lives, trials record what they accept. Whoever routes by trials keeps UndoRecordingOn clear.
class TrialRecordingScope {
 public:
  TrialRecordingScope();
  ~TrialRecordingScope();
  TrialRecordingScope(const TrialRecordingScope&) = delete;
  TrialRecordingScope& operator=(const TrialRecordingScope&) = delete;

 private:
  bool before_;
};

}  // namespace kdx
