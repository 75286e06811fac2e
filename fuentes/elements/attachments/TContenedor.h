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

// A file attached to an element; its name is the whole path. Its parent is that element, not the container.
class TFitxCont : public TElementoGPS {
public:
    TFitxCont(TContenedor* contenedor, TElementoGPS* padre)
        : TElementoGPS(OBJ_Adjunto, padre), contenedor(contenedor) {}

    ETiposFitxCont tipo_fitx = TipoCont_Default;
    DString comentario;
    TContenedor* contenedor;
};

// The files attached to an element, which owns it and makes it when the first one comes (CreateContenedor).
class TContenedor : public TElementoGPS {
public:
    explicit TContenedor(TElementoGPS* padre) : TElementoGPS(OBJ_Contenedor, padre) {}

    VectorP<TFitxCont> fitxers{10, 10};
    bool ya_ejecutado = false;  // its files were shown or played when the user came near

    TFitxCont* Anyade_Archivo(const TStringNomFitx& nombre, const char* comentario, ETiposFitxCont tipo);
    void SetPadre(TElementoGPS* e) override;  // of the files, too
};
