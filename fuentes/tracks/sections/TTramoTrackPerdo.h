#pragma once
#include "tracks/sections/TTramoTrack.h"

// A section that the user made, with a name, a line and files of its own; or an automatic leg of a fixed
// distance or time.
class TTramoTrackPerdo : public TTramoTrack {
public:
    TTramoTrackPerdo(TVolGPS& track, int first, int last, int number);
    void Init(int first, int last, int number);  // becomes the user's section over these points

    void Nom__Elemento(DString& text) override;
    TElementoGPS* Retorna_Val_Campo_Elemento(TEnumCampo field) override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;
    int Dragable(int, int) override { return 1; }
    int PuedeCopiarCortarPegarBorrar() override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) override;
    TElementoGPS* CreaElementoToCopy(const char*) override;  // a track of its points
};
