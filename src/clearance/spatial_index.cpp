// spatial_index.cpp: the trees of boxes.
#include "clearance/spatial_index.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <memory>
#include <unordered_map>
#include <utility>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/found_records.h"
#include "clearance/record_shapes.h"
#include "clearance/sweeps.h"
#include "common/progress.h"

namespace kdx {

namespace {

struct Branch;

struct Node {
  WorldBox box;
  Branch* parent = nullptr;
  PrimitiveHeader* primitive = nullptr;  // of a leaf; null in a branch
  std::uint8_t layer = 0;
};

struct Branch : Node {
  Node* left = nullptr;
  Node* right = nullptr;
};

// Nodes keep their memory until the index is freed.
template <typename T>
class Arena {
 public:
  T* Take() {
    if (!spare_.empty()) {
      T* node = spare_.back();
      spare_.pop_back();
      return &(*node = T());
    }
    if (used_ == size) {
      blocks_.push_back(std::make_unique<T[]>(size));
      used_ = 0;
    }
    return &blocks_.back()[used_++];
  }
  void GiveBack(T* node) { spare_.push_back(node); }

 private:
  static constexpr std::size_t size = 1024;
  std::vector<std::unique_ptr<T[]>> blocks_;
  std::vector<T*> spare_;
  std::size_t used_ = size;
};

std::int64_t HalfGirth(const WorldBox& box) { return std::int64_t{box.X2} - box.X1 + std::int64_t{box.Y2} - box.Y1; }

// The tree that a primitive belongs to; 0 for what is not indexed.
int SlotOf(const PrimitiveHeader* primitive) {
  if (primitive->Kind == RecordKind::Via || IsDrilledElsewhere(primitive)) return MultiLayer;
  return LiesOnCopper(primitive) && !IsHiddenText(primitive) ? primitive->Layer : 0;
}

// What a tree is made of: a box, and the leaf that it has or will get.
struct Entry {
  WorldBox box;
  PrimitiveHeader* primitive;
  Node* leaf;
};

}  // namespace

struct SpatialIndex {
  std::array<Node*, layerCount + 1> roots{};
  std::array<int, layerCount + 1> counts{};
  Arena<Node> leaves;
  Arena<Branch> branches;
  std::unordered_map<const PrimitiveHeader*, Node*> leafOf;  // made when it is first asked for

  Node* NodeFor(std::span<const Entry> entries, int slot);
  void Divide(Node* node, std::span<Entry> entries, int slot, int coordinate);
  Node* Build(std::span<Entry> entries, int slot);
  void Insert(Node* leaf);
  void Remove(Node* leaf);
  void Hang(Node* node, Branch* above, const Node* inPlaceOf, int slot);
  void TakeApart(Node* node, std::vector<Entry>& entries);
  void Balance(Node* leaf);
  Node* FindLeaf(const PrimitiveHeader* primitive);
  template <typename Visit>
  static void ForEachLeaf(Node* node, Visit&& visit);
};

namespace {

SpatialIndex* current = nullptr;

}  // namespace

// The leaf of a single entry, or a branch that Divide has still to fill.
Node* SpatialIndex::NodeFor(std::span<const Entry> entries, int slot) {
  if (entries.empty()) return nullptr;
  if (entries.size() > 1) return branches.Take();
  if (entries[0].leaf) return entries[0].leaf;
  Node* leaf = leaves.Take();
  leaf->primitive = entries[0].primitive;
  leaf->layer = static_cast<std::uint8_t>(slot);
  leaf->box = entries[0].box;
  return leaf;
}

// Cuts the entries in the middle by one side of their boxes after the other. Sisters are read together, so they stand
// together in memory.
void SpatialIndex::Divide(Node* node, std::span<Entry> entries, int slot, int coordinate) {
  if (entries.size() < 2) return;
  static constexpr Length WorldBox::*sides[] = {&WorldBox::X1, &WorldBox::Y1, &WorldBox::X2, &WorldBox::Y2};
  const auto side = sides[coordinate];
  const std::size_t middle = entries.size() / 2;
  std::nth_element(entries.begin(), entries.begin() + middle, entries.end(),
                   [side](const Entry& a, const Entry& b) { return a.box.*side < b.box.*side; });
  Branch* branch = static_cast<Branch*>(node);
  branch->left = NodeFor(entries.first(middle), slot);
  branch->right = NodeFor(entries.subspan(middle), slot);
  branch->left->parent = branch->right->parent = branch;
  Divide(branch->left, entries.first(middle), slot, (coordinate + 1) % 4);
  Divide(branch->right, entries.subspan(middle), slot, (coordinate + 1) % 4);
  branch->box = UnionBox(branch->left->box, branch->right->box);
}

Node* SpatialIndex::Build(std::span<Entry> entries, int slot) {
  Node* root = NodeFor(entries, slot);
  Divide(root, entries, slot, 0);
  return root;
}

template <typename Visit>
void SpatialIndex::ForEachLeaf(Node* node, Visit&& visit) {
  if (!node) return;
  if (node->primitive) {
    visit(node);
    return;
  }
  ForEachLeaf(static_cast<Branch*>(node)->left, visit);
  ForEachLeaf(static_cast<Branch*>(node)->right, visit);
}

void SpatialIndex::Hang(Node* node, Branch* above, const Node* inPlaceOf, int slot) {
  node->parent = above;
  if (!above)
    roots[slot] = node;
  else
    (above->left == inPlaceOf ? above->left : above->right) = node;
}

void SpatialIndex::TakeApart(Node* node, std::vector<Entry>& entries) {
  if (node->primitive) {
    entries.push_back({node->box, node->primitive, node});
    return;
  }
  Branch* branch = static_cast<Branch*>(node);
  TakeApart(branch->left, entries);
  TakeApart(branch->right, entries);
  branches.GiveBack(branch);
}

// Builds the smallest tree around the leaf anew that is much deeper than the number of its leaves asks for.
void SpatialIndex::Balance(Node* leaf) {
  Node* top = leaf;
  Branch* above = leaf->parent;
  std::size_t count = 1;
  for (std::size_t depth = 0; above && depth <= 2 * std::bit_width(count); ++depth) {
    ForEachLeaf(above->left == top ? above->right : above->left, [&](Node*) { ++count; });
    top = above;
    above = above->parent;
  }
  std::vector<Entry> entries;
  entries.reserve(count);
  TakeApart(top, entries);
  Hang(Build(entries, leaf->layer), above, top, leaf->layer);
}

// Beside the leaf or branch where the boxes grow least.
void SpatialIndex::Insert(Node* leaf) {
  const int slot = leaf->layer;
  ++counts[slot];
  Node* beside = roots[slot];
  leaf->parent = nullptr;
  if (!beside) {
    roots[slot] = leaf;
    return;
  }
  int depth = 1;
  while (!beside->primitive) {
    Branch* branch = static_cast<Branch*>(beside);
    branch->box = UnionBox(branch->box, leaf->box);
    const auto growth = [&](const Node* node) {
      return HalfGirth(UnionBox(node->box, leaf->box)) - HalfGirth(node->box);
    };
    const std::int64_t left = growth(branch->left), right = growth(branch->right);
    const bool goRight =
        right < left || (right == left && HalfGirth(branch->right->box) < HalfGirth(branch->left->box));
    beside = goRight ? branch->right : branch->left;
    ++depth;
  }
  Branch* branch = branches.Take();
  Hang(branch, beside->parent, beside, slot);
  branch->left = beside;
  branch->right = leaf;
  branch->box = UnionBox(beside->box, leaf->box);
  beside->parent = leaf->parent = branch;
  if (depth > 4 * static_cast<int>(std::bit_width(static_cast<unsigned>(counts[slot]))) + 8) Balance(leaf);
}

// The leaf keeps its memory. Its sister takes the place of their branch.
void SpatialIndex::Remove(Node* leaf) {
  --counts[leaf->layer];
  Branch* branch = leaf->parent;
  if (!branch) {
    roots[leaf->layer] = nullptr;
    return;
  }
  Node* sister = branch->left == leaf ? branch->right : branch->left;
  Hang(sister, branch->parent, branch, leaf->layer);
  branches.GiveBack(branch);
  for (Branch* above = sister->parent; above; above = above->parent)
    above->box = UnionBox(above->left->box, above->right->box);
}

Node* SpatialIndex::FindLeaf(const PrimitiveHeader* primitive) {
  if (leafOf.empty())
    for (Node* root : roots) ForEachLeaf(root, [&](Node* leaf) { leafOf[leaf->primitive] = leaf; });
  const auto found = leafOf.find(primitive);
  return found == leafOf.end() ? nullptr : found->second;
}

void FreeBoxTrees(SpatialIndex*& root) {
  SpatialIndex* const freed = std::exchange(root, nullptr);
  if (current == freed) current = nullptr;
  delete freed;
}

void FreeSpatialIndex() { FreeBoxTrees(current); }
bool IsSpatialIndexValid() { return current != nullptr; }
SpatialIndex* GetSpatialIndexRoot() { return current; }

void SetSpatialIndexRoot(SpatialIndex* root) { current = root; }

SpatialIndexScope::SpatialIndexScope() : outer_(current) { SetSpatialIndexRoot(nullptr); }

SpatialIndexScope::~SpatialIndexScope() {
  FreeSpatialIndex();
  current = outer_;
}

namespace {

using SlotEntries = std::array<std::vector<Entry>, layerCount + 1>;

// Null when it was aborted.
SpatialIndex* BuildTrees(SlotEntries& entries) {
  auto index = std::make_unique<SpatialIndex>();
  for (int slot = 1; slot <= layerCount; ++slot) {
    index->counts[slot] = static_cast<int>(entries[slot].size());
    index->roots[slot] = index->Build(entries[slot], slot);
    StepProgress();
    if (OperationAborted) return nullptr;
  }
  return index.release();
}

}  // namespace

bool BuildSpatialIndex(const WorldBox& region) {
  const ProgressPhase phase("Preparing Data", layerCount);
  const bool whole = region.X1 == region.X2 || region.Y1 == region.Y2;
  const WorldBox wanted = NormaliseBox(region);
  SlotEntries entries;
  ForEachPrimitive([&](PrimitiveHeader* primitive) {
    const int slot = SlotOf(primitive);
    if (slot == 0) return;
    const WorldBox box = GetIndexBox(primitive);
    if (whole || BoxesOverlap(box, wanted)) entries[slot].push_back({box, primitive, nullptr});
  });
  FreeSpatialIndex();
  current = BuildTrees(entries);
  return current != nullptr;
}

SpatialIndex* BuildIndexFromLists(std::span<PrimitiveHeader* const> primitives, int layer) {
  const ProgressPhase phase("Preparing Data", layerCount);
  SlotEntries entries;
  if (IsBoardLayer(layer))
    for (PrimitiveHeader* primitive : primitives)
      if (primitive->Layer == layer || primitive->Kind == RecordKind::Via)
        entries[layer].push_back({GetIndexBox(primitive), primitive, nullptr});
  SetSpatialIndexRoot(BuildTrees(entries));
  return current;
}

bool AddPrimitiveToIndex(PrimitiveHeader* primitive) {
  if (!current) return false;
  RemovePrimitiveFromIndex(primitive);
  const int slot = SlotOf(primitive);
  if (slot == 0) return false;
  Node* leaf = current->leaves.Take();
  leaf->primitive = primitive;
  leaf->layer = static_cast<std::uint8_t>(slot);
  leaf->box = GetIndexBox(primitive);
  current->Insert(leaf);
  current->leafOf[primitive] = leaf;
  return true;
}

bool RemovePrimitiveFromIndex(const PrimitiveHeader* primitive) {
  Node* leaf = current ? current->FindLeaf(primitive) : nullptr;
  if (!leaf) return false;
  current->leafOf.erase(primitive);
  current->Remove(leaf);
  return true;
}

namespace {

void Query(const Node* node, const WorldBox& box, HitList& hits) {
  while (node && BoxesOverlap(node->box, box)) {
    if (node->primitive) {
      hits.push_back(node->primitive);
      return;
    }
    Query(static_cast<const Branch*>(node)->left, box, hits);
    node = static_cast<const Branch*>(node)->right;
  }
}

}  // namespace

void QueryIndex(const WorldBox& box, int layer, HitList& hits) {
  if (current && IsBoardLayer(layer)) Query(current->roots[layer], box, hits);
}

namespace {

// From the board itself, which knows where its primitives lie.
HitList SearchBoard(const WorldBox& box, LayerSpan layers, bool withKeepOut) {
  HitList hits;
  if (!CurrentBoard) return hits;
  BoxIndex& boxes = CurrentBoard->Pools.Boxes;
  const auto add = [&](PrimitiveHeader* primitive) {
    if (IsOnBoard(primitive)) hits.push_back(primitive);
  };
  const auto isWanted = [&](int layer) {
    return (layer >= layers.First && layer <= layers.Last) || layer == MultiLayer ||
           (layer == KeepOutLayer && withKeepOut);
  };
  for (const RecordKind kind :
       {RecordKind::Pad, RecordKind::Track, RecordKind::Arc, RecordKind::Fill, RecordKind::String}) {
    for (int layer = layers.First; layer <= layers.Last; ++layer) boxes.Search(kind, layer, box, add);
    if (withKeepOut) boxes.Search(kind, KeepOutLayer, box, add);
    boxes.Search(kind, MultiLayer, box, add);
  }
  for (int layer = 1; layer <= layerCount; ++layer)
    if (!isWanted(layer))
      boxes.Search(RecordKind::Pad, layer, box, [&](PrimitiveHeader* pad) {
        if (IsDrilledElsewhere(pad)) add(pad);
      });
  boxes.Search(RecordKind::Via, 0, box, add);
  boxes.Search(RecordKind::Component, 0, box, [&](PrimitiveHeader* primitive) {
    const Component* component = static_cast<Component*>(primitive);
    for (TextString* text : {component->Designator, component->Comment})
      if (text && isWanted(text->Layer) && !IsHiddenText(text) && BoxesOverlap(GetIndexBox(text), box)) add(text);
  });
  return hits;
}

}  // namespace

HitList QueryIndexWithShape(const ClearanceShape& shape, bool withKeepOut, Length margin) {
  const bool everywhere = shape.Layer == KeepOutLayer || shape.Layer == MultiLayer;
  if (!everywhere && !IsSignalLayer(shape.Layer)) return {};
  const WorldBox box = GrowBox({ToLength(std::floor(shape.BoxX1)), ToLength(std::floor(shape.BoxY1)),
                                ToLength(std::ceil(shape.BoxX2)), ToLength(std::ceil(shape.BoxY2))},
                               margin);
  if (!current) {
    const LayerSpan layers = everywhere ? LayerSpan{TopLayer, BottomLayer} : LayerSpan{shape.Layer, shape.Layer};
    return SearchBoard(box, layers, everywhere || withKeepOut);
  }
  HitList hits;
  if (everywhere)
    for (int layer = TopLayer; layer <= BottomLayer; ++layer) QueryIndex(box, layer, hits);
  else
    QueryIndex(box, shape.Layer, hits);
  QueryIndex(box, MultiLayer, hits);
  if (everywhere || withKeepOut) QueryIndex(box, KeepOutLayer, hits);
  return hits;
}

}  // namespace kdx
