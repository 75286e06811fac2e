#pragma once
#include "vcl/forms/Forms.h"

class TCampos;
class TStringGrid;
class TStringNomFitx;
class TVolGPS;

// Fields of tracks side by side: a row for each field, a column for each track.
class TFrame_Lista_Propiedades : public TFrame {
public:
    explicit TFrame_Lista_Propiedades(TControl* parent) : TFrame(parent) { Create_wx(parent); }
    void DeclareControls() override;

    void Set_Datos(VectorP<TVolGPS>& tracks, const TCampos& fields);  // both stay the caller's
    void Activa();                                                    // shows them
    bool Guarda_WEB(const TStringNomFitx& file, bool temporary);      // false: the user has been told why

    TStringGrid* StringGridProps = nullptr;

private:
    void FrameResize(TvclObject*) { Ajusta_Tamanyo_Tabla(); }
    void Ajusta_Tamanyo_Tabla();
    DString CellText(int field, int column) const;  // column 0: the field's name

    VectorP<TVolGPS>* tracks_ = nullptr;
    const TCampos* fields_ = nullptr;
};
