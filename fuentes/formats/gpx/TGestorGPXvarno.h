#pragma once

#include "base/TStringNomFitx.h"
#include "base/Vectors.h"
#include "elements/TTipoObjetoGPS.h"

class TElementoGPS;
class TItemXML;
class TMonitorProc;
struct TRectCoord;
struct TRectIGd;
struct TTempsUTC;

// Reads GPX, TCX, CRS, KML and KMZ files into new elements, and writes elements as GPX, KML or KMZ.
//
// Files are streamed both ways, on the caller's thread. Positions are WGS 84 in the files and on the internal
// datum in the elements. After a success the error text may hold a note ("@..."): nothing was found, a link
// wasn't followed, or the file ends early.
class TGestorGPXvarno {
public:
    bool merge = true;     // Fusiona_Trk_Wpts follows the reading of a GPX or TCX file
    bool damaged = false;  // the last file ended early: it isn't to be written over unasked

    // Appends tracks, routes, waypoint files and maps to a list that owns them, also before a failure. They
    // have no parent, and bear the names that the file gives them, without folders. `source` names the
    // waypoints of a KML file. An `extension` chooses the format. With any `options` tracks aren't
    // recalculated.
    bool Lee(const TStringNomFitx& file, const TStringNomFitx& source, VectorP<TElementoGPS>& elements,
             DString& error, TMonitorProc* monitor = nullptr, const char* extension = nullptr,
             const char* options = nullptr);

    // Tracks, routes and waypoint files, by the extension; other elements are left out. None of them changes.
    bool Guarda(const TStringNomFitx& file, VectorP<TElementoGPS>& elements, DString& error,
                TMonitorProc* monitor = nullptr);
    bool Guarda_GPX(const TStringNomFitx& file, VectorP<TElementoGPS>& elements, DString& error,
                    TMonitorProc* monitor = nullptr);

    // A lone waypoint file goes when a lone route or track can hold all its waypoints.
    static void Fusiona_Trk_Wpts(VectorP<TElementoGPS>& elements, bool recalculate = true);

    // What a file holds, without parsing it. The first answers which of the patterns ("a|b") it met, from 1;
    // or 0.
    static int Smell_GPX(const TStringNomFitx& file, const char* patterns);
    static bool Smell_GPX(const TStringNomFitx& file, TTipoObjetoGPS kind);
    static bool Smell_GPX_Adv(const TStringNomFitx& file, VectorS<TTipoObjetoGPS>& kinds, TRectCoord&);
};

// The attributes of a GPX document's root; the second adds its "metadata". Bounds are WGS 84 degrees.
void Anyade_Items_GPX_Varno(TItemXML& gpx);
void Anyade_Items_GPX_Varno(TItemXML& gpx, const TTempsUTC& time, const TRectIGd& bounds);
