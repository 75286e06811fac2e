#pragma once
#include "base/DString.h"
#include "base/TStringNomFitx.h"

class TFicheroZKV;
class TMonitorProc;

// How an element writes itself to an open file, or reads itself from one (GravaStream, LeeStream).
//
// `formato` is the form that the element is to use:
//   1  text for the clipboard: a track as IGC, a waypoint as a line of a waypoint file
//   2  binary tokens, with the fields of that `version` and coordinates in `datum`
//   3  GPX    4  IGC    5  TRK text
// An element that fails leaves its reason in `error`.
class TFicheroStreamElementoGPS {
public:
    TFicheroZKV* fichero;  // not owned
    int formato = 1;
    int version = 0;
    DString error;
    TMonitorProc* monitor = nullptr;
    const char* opciones = nullptr;  // slash words or "layer=N"
    TStringNomFitx nom_fitx;         // the file being read: attachments lie relative to it
    int datum = 0;

    explicit TFicheroStreamElementoGPS(TFicheroZKV& f) : fichero(&f) {}
    // For an element inside another: the same file, form, version, monitor and options.
    TFicheroStreamElementoGPS(const TFicheroStreamElementoGPS& s)
        : fichero(s.fichero),
          formato(s.formato),
          version(s.version),
          monitor(s.monitor),
          opciones(s.opciones) {}
    TFicheroStreamElementoGPS& operator=(const TFicheroStreamElementoGPS&) = delete;
    virtual ~TFicheroStreamElementoGPS() = default;

    // May change the name under which a file is to be stored, when another one has it already.
    virtual void MakeStoredNameUnique(const TStringNomFitx&, DString&) {}
    virtual void Adjunta_Archivo(const TStringNomFitx&) {}  // stores a file with the element, where it can
};
