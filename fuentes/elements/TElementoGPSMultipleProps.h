#pragma once
#include "base/Vectors.h"
#include "elements/TElementoGPS.h"

// Several selected elements, treated as one: by the property sheet, menus, painting, saving and copying.
//
// The elements stay where they are, except those read from a stream, which are the caller's. The document
// holds the two that the program uses.
class TElementoGPSMultipleProps : public TElementoGPS {
public:
    TElementoGPS* actual = nullptr;  // the one shown first
    VectorP<TElementoGPS> elems{10, 10, false};

    TElementoGPSMultipleProps();

    TTipoObjetoGPS Tipo_Obj_0() const;  // the first one's kind, OBJ_None when empty
    bool Todos_Mismo_Tipo() const;      // false when empty
    void Ordena_Menor_a_Mayor();        // by the area of their extents; those without a place first

    void Nom__Elemento(DString& text) override;
    int Numero() const override;
    int PuedeCopiarCortarPegarBorrar() override;
    bool IsFile() const override;
    bool PermisoBorrarArchivo() override;
    bool Incre_Extremos(TRectCoord& r) override;
    void Pinta_Elemento(IDCcoord& idc, TParamsSubTDib* sub, TTElementoGPS_Sels* sels) override;
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    void Lista_Todos_Archivos(VectorS<TStringNomFitx>& main, VectorS<TStringNomFitx>& attachments) override;
    bool Load() override;
    void Vacia() override;

    void Obten_Campos_Props(TCampos& fields) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Campo_Global_Visible(TEnumCampo field) const override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& val, TParamsRetValCampo& p) override;
    bool Get_Lista_Campo(IDCcoord* idc, TEnumCampo field, VectorP<TValCampo>& values) override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& val, DString& error) override;

    int Dragable(int type, int index) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) override;
    // Each under its own name in the folder and with the extension of `name`; of two equal names the later
    // one gets " (2)". One that can't be written doesn't stop the others; the error names it.
    bool GravateComo(const TStringNomFitx& name, DString& error, TMonitorProc* m,
                     const char* options) override;
    bool GravaStream(TFicheroStreamElementoGPS& s) override;
    bool LeeStream(TFicheroStreamElementoGPS& s) override;
};
