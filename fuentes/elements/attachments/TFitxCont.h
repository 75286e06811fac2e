#pragma once
#include "elements/TElementoGPS.h"

class TContenedor;

// What an attached file is. The numbers stand in stored files.
enum ETiposFitxCont : int {
    TipoCont_Default = 0,  // not yet known
    TipoCont_Sonido = 1,
    TipoCont_Foto = 2,
    TipoCont_Logo = 3,  // the icon of its owner
    TipoCont_Exe = 4,
    TipoCont_Icono3D = 5,
    TipoCont_Externo = 6,  // any other
    TipoCont_Video = 7,
    TipoCont_Logo_Grande = 8,
    TipoCont_Logo_Unknown = 9,  // a picture that can't be read
    TipoCont_Texto = 10,
    TipoCont_Html = 11,
};

// What a file is looked up for. The numbers stand in stored files.
enum EAccionesFitxCont : int {
    ATTACHMENT_None = 0,
    ATTACHMENT_ArrivalSound = 3,
    ATTACHMENT_LargeLogo = 4,
    ATTACHMENT_Open = 5,  // from the element's menu: any file
    ATTACHMENT_NavigationPicture = 10,
    ATTACHMENT_ByTime = 20,       // a photo that was placed on its track by its time
    ATTACHMENT_ByTimeAlone = 21,  // ... and the waypoint there was made for it
};

// A file attached to an element; its name is the whole path. Its parent is that element, not the container.
class TFitxCont : public TElementoGPS {
public:
    TFitxCont(TContenedor* container, TElementoGPS* owner)
        : TElementoGPS(OBJ_AttachedFile, owner), contenedor(container) {}
    TFitxCont& operator=(const TFitxCont& other);  // all but where it belongs

    int accion = ATTACHMENT_None;  // where photos were placed by time, else only stored
    ETiposFitxCont tipo_fitx = TipoCont_Default;
    DString comentario;
    DString marcador;  // a place inside the file: what follows "#"
    TContenedor* contenedor;

    bool EsAccion(EAccionesFitxCont action) const;
    bool IsByTime() const { return accion == ATTACHMENT_ByTime || accion == ATTACHMENT_ByTimeAlone; }
    ETiposFitxCont CalculaTiposFitxCont() const;  // by the extension; stores nothing
    void SmellFile();                             // stores the kind, of a picture by its size
    // Appends "path#marker,1,kind,action,comment"; the path is relative to `written` where it can be.
    void Guarda(DString& out, const TStringNomFitx& written) const;

    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    bool Clonate(TParamsClonate& p) const override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;
    bool Get_Lista_Campo(IDCcoord* idc, TEnumCampo field, VectorP<TValCampo>& values) override;
    int Dragable(int kind, int index) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) override;
    double GetHeightOnTreeView() override;
    size_t MemoriaUsada() override;

private:
    ETiposFitxCont Kind() const { return tipo_fitx != TipoCont_Default ? tipo_fitx : CalculaTiposFitxCont(); }
};
