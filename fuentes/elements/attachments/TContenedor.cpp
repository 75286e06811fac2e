#include "elements/attachments/TContenedor.h"

TFitxCont* TContenedor::Anyade_Archivo(const TStringNomFitx& nombre, const char* comentario,
                                       ETiposFitxCont tipo) {
    auto* f = new TFitxCont(this, padre);
    f->nombre = nombre;
    f->comentario = comentario;
    f->tipo_fitx = tipo;
    fitxers.Anyade(f);
    return f;
}

void TContenedor::SetPadre(TElementoGPS* e) {
    padre = e;
    for (TFitxCont& f : fitxers) f.SetPadre(e);
}

TContenedor::TContenedor(TElementoGPS* owner) : TElementoGPS(OBJ_Contenedor, owner) {}
