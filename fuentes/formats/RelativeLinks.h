#pragma once

class TElementoGPS;
class TStringNomFitx;

// The links of a waypoint file, route, track, or set of these, to files beside `from` lead to the same ones
// from beside `to`; also those that only its GPX file knows. See elements/filetypes/LinksBeside.h.
void RelocateLinks(TElementoGPS& e, const TStringNomFitx& from, const TStringNomFitx& to);
