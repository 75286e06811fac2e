#pragma once
#include "base/TStringNomFitx.h"
#include "base/Vectors.h"
#include "elements/TTipoObjetoGPS.h"

class TBalizas;
class TElementoGPS;

// Copies for the program itself to read again: a track, route or waypoint file in a file of its own, with all
// that its user and other programs have written. The element keeps its name, and stays changed. These answer
// false when the file can't be written or read.

// In the format in which it is saved, or would be; the name gets its extension. `whole`: false when only its
// file has some of its points, and can't be read.
bool WriteCopy(const TElementoGPS& e, TStringNomFitx& copy, bool& whole, DString& error);
// In GPX, or as above where that has no place for something. `around` holds what stands around it in its
// file; null: nothing.
bool WriteGpxCopy(TElementoGPS& e, TBalizas* around, TStringNomFitx& copy, DString& error);
// Appends an element of that kind, and what else such a copy tells. An empty one may have no trace in it.
bool ReadGpxCopy(TTipoObjetoGPS kind, const TStringNomFitx& copy, VectorP<TElementoGPS>& read);
