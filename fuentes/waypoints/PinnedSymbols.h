#pragma once

class TDibIGyMask;

// A pin with a symbol in its head, as one picture: made once, and kept until the program ends. Both are the
// symbol cache's. Null when the symbol doesn't fit, or has no soft edges.
const TDibIGyMask* PinnedSymbol(const TDibIGyMask& pin, const TDibIGyMask& symbol);
