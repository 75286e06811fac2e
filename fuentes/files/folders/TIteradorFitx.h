#pragma once
#include <functional>
#include <string>
#include <vector>

#include "base/TStringNomFitx.h"

class TMonitorProc;

// Walks the entries of a folder, sorted by name; the object itself is the full name of the current one.
//
//     TIteradorFitx it(carpeta);          // or "folder/*.gpx"
//     while (it.Siguiente()) Lee(it);
//
// "*" and "?" match, and letter case counts; "*.*", no file part and a folder's bare name mean all. Hidden
// entries are left out. Folders inside archives and on a server ("FTP1:") are walked in the same way.
class TIteradorFitx : public TStringNomFitx {
public:
    // a cancelled monitor ends the walk
    explicit TIteradorFitx(const TStringNomFitx& patron, TMonitorProc* = nullptr);

    bool Siguiente();
    bool EsCarpeta = false;

    bool Siguiente2(bool& es_carpeta);         // with hidden entries, "." and ".."
    bool Listada() const { return listada_; }  // false: the folder couldn't be read

private:
    struct Entrada {
        std::string nombre;
        bool carpeta;
    };
    bool Lee_Disco();  // false: no such folder there, or none to read
    bool Lee_Archivo();
    bool Lee_FTP();

    TStringNomFitx carpeta_;  // with its final "/"
    std::string patron_;
    std::vector<Entrada> entradas_;
    size_t i_ = 0;
    bool listada_;
    TMonitorProc* monitor_;
};

// Calls f for all that a folder holds, hidden entries too when told, and after each sub-folder for what is in
// it. Ends, and answers true, when f does. A folder that is linked into itself is not entered again.
// One that can't be read is passed over; `ilegible` gets its name.
bool Recorre_Carpeta(const TStringNomFitx& carpeta, bool subcarpetas, bool ocultos,
                     const std::function<bool(const TStringNomFitx& f, bool es_carpeta)>& f,
                     TStringNomFitx* ilegible = nullptr);

bool Cumple_Patron(const char* nombre, const char* patron);  // "*" and "?"; letter case counts
