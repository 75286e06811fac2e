#pragma once
#include <memory>
#include <vector>

#include "base/TStringNomFitx.h"

class TDibIG;
class TObjeto3D;
struct TEstadoTexturas;

// The 3D icons that have been asked for. Each file is read once, also one that can't be read, and its object
// stays until the program ends. Main thread only.
class TCache3DI {
public:
    TCache3DI();
    ~TCache3DI();

    // From that very file, or else from one of its name anywhere below "symbols/3D". Null: there is none.
    TObjeto3D* Carga_DIB(const TStringNomFitx& file);
    // for a cell: its picture, or the usual icon's; may be null
    TDibIG* FlatIcon(const TStringNomFitx& file);
    void IncreInfoEstado(TEstadoTexturas& state) const;

private:
    struct TElemCache3DI {
        TStringNomFitx file;                // as it was asked for
        std::unique_ptr<TObjeto3D> object;  // null: it failed
    };
    std::vector<TElemCache3DI> entries_;
};

extern TCache3DI Cache3DI;
