// net_names.cpp: the nets of a board by name.
#include "boarddb/net_names.h"

#include <functional>
#include <new>

#include "boarddb/pool.h"

namespace kdx {

Net*& NetNames::ChainOf(std::string_view name) {
  // The chain depends on the number of chains, so nets must be sorted anew whenever that changes.
  // Until the first growth all nets share one chain.
  return chains_.empty() ? unsorted_ : chains_[std::hash<std::string_view>()(name) % chains_.size()];
}

void NetNames::Grow() {
  std::vector<Net*> old;
  try {
    // The first net makes 66 chains, the 67th makes 198. If memory runs out the old chains stay in
    // use.
    old.resize(2 * count_ + 64);
  } catch (const std::bad_alloc&) {
    return;  // longer chains hold them as well
  }
  old.swap(chains_);
  const auto sort = [this](Net*& chain) {
    // LeaveChain moves the head on, which ends this loop.
    while (Net* net = chain) {
      LeaveChain(net, &Net::OfName);
      JoinChain(ChainOf(net->Name), net, &Net::OfName);
    }
  };
  sort(unsorted_);
  for (Net*& chain : old) sort(chain);
}

void NetNames::Add(Net* net) {
  if (net->OfName.Here) return;
  // Growing comes before joining, so the new net goes straight into its final chain.
  if (++count_ > chains_.size()) Grow();
  JoinChain(ChainOf(net->Name), net, &Net::OfName);
}

void NetNames::Remove(Net* net) {
  if (!net->OfName.Here) return;
  LeaveChain(net, &Net::OfName);
  --count_;
}

void NetNames::Clear() { *this = {}; }

Net* NetNames::Find(std::string_view name, const ListHead& list) {
  Net* found = nullptr;
  for (Net* net = ChainOf(name); net; net = net->OfName.Next)
    if (net->Place == &list && net->Name == name && (!found || net->Serial > found->Serial)) found = net;
  return found;
}

NetRenaming::NetRenaming(Net* net) : net_(net && net->OfName.Here ? net : nullptr) {
  if (net_) PoolsOf(net_).NetsByName.Remove(net_);
}

NetRenaming::~NetRenaming() {
  if (net_) PoolsOf(net_).NetsByName.Add(net_);
}

}  // namespace kdx
