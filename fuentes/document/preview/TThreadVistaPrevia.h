#pragma once
#include <memory>
#include <optional>

#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "elements/filetypes/FileTypes.h"
#include "geo/positions/TRectCoord.h"

class TElementoGPS;

// Makes the picture of a file. The file is read once, on a thread of its own; choosing another one cancels
// that. It is drawn on the main thread, which owns the fonts, and again for each new size or area.
class TThreadVistaPrevia {
public:
    enum EImagenVacia { IV_Vacia, IV_Cargando, IV_Error };

    TThreadVistaPrevia();
    ~TThreadVistaPrevia();

    // Brings Picture() up to date with what has been read. True: it is final for these arguments.
    bool Nueva_Imagen(const TRectIG& rect, const TStringNomFitx& file, int mode, ETipoArchivo kind,
                      const TRectCoord& area);
    // The picture of one that is open, as it is now. True: it is final.
    bool DrawOpen(TElementoGPS& open, const TRectIG& rect, const TRectCoord& area);
    const TDibIG& Picture() const { return picture_; }
    bool Parate();  // false: a reader didn't end within five seconds, and is left alone

private:
    struct Reading;
    struct Look {
        int width, height, mode;
        TRectCoord area;
        bool atNight;
        bool operator==(const Look&) const = default;
    };

    static Look LookOf(const TRectIG& rect, int mode, const TRectCoord& area);
    void Read(const TStringNomFitx& file, ETipoArchivo kind);
    bool Draw(const Look& look);  // false: parts of it are still being loaded
    bool DrawElement(TElementoGPS& element, const Look& look);
    void Borra_Dib(const Look& look, EImagenVacia placeholder);
    void Pinta_Dib(const Look& look, const TDibIG* centred);

    std::unique_ptr<Reading> reading_;
    std::vector<std::unique_ptr<Reading>> cancelled_;  // whose threads may still run
    std::optional<Look> final_;
    TDibIGrasterizable picture_;
};
