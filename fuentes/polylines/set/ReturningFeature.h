#pragma once
#include <algorithm>

// A feature that was deleted from a file that stays open, and comes back. Until the file is told, its
// `id_origen` remembers its former number n there; the file is asked for -n, and may bring back what it had.
namespace ReturningFeature {

inline int OriginOf(int formerNumber) { return formerNumber > 0 ? -1 - formerNumber : -1; }
inline int NumberToAskFor(int origin) { return origin > 0 ? origin : std::min(origin + 1, 0); }

}  // namespace ReturningFeature
