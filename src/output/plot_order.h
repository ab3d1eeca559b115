// plot_order.h: orders in which a machine travels little.
#pragma once

namespace kdx {

// The board's components by their reference points, each the nearest to the one behind it; the last one is the nearest
// to the lower left corner of the world. The board keeps this order.
void OrderComponents();

}  // namespace kdx
