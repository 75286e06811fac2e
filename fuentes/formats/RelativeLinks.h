#pragma once
#include <memory>

class TBaliza;
class TBalizasBase;
class TElementoGPS;
class TStringNomFitx;

// The links of a waypoint, waypoint file, route, track, or set of these, to files beside `from` lead to the
// same ones from beside `to`; also those that only its GPX file knows. See elements/filetypes/LinksBeside.h.
void RelocateLinks(TElementoGPS& e, const TStringNomFitx& from, const TStringNomFitx& to);

// What leaves the file of `holder`, or is a copy for elsewhere, has free links, which lead to the same files
// from everywhere. Where it arrives, they are settled: relative to the file of their new holder.
void FreeLinks(TElementoGPS& e, const TElementoGPS& holder);
void SettleLinks(TElementoGPS& e, const TElementoGPS& holder);

// A copy that means the same in another list: with its links, and the namespaces of what others wrote.
std::unique_ptr<TBaliza> CopyFor(const TBalizasBase& list, const TBaliza& waypoint);
