// Values that are shown as a sample instead of a text: colours, styles, pictures.
#include <algorithm>
#include <cstdlib>

#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIG.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/TElementoGPS.h"
#include "elements/fields/FieldHooks.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/math/Rounding.h"

namespace {

constexpr int centred_vertically = 4, sin_fondo = 4, con_fondo = 5;

bool Sin_Estilo(const DString& texto) { return texto == PtrIdiomaDef->Mapas[164]; }  // "Not set"

void Escribe(IDC& idc, const DString& texto, TRectIG r, int modo_fondo = sin_fondo) {
    idc.SetBkMode(modo_fondo);
    idc.DrawTextA(texto, r, centred_vertically);
}

void Rellena(IDC& idc, const TRectIG& r, const TColorIG& color) {
    idc.SetPen(color);
    idc.SetBrush(color);
    idc.Rectangle(r);
}

void Pinta_Color(IDC& idc, TRectIG r, const TColorIG& fondo, const TValCampo& val, bool con_texto) {
    TColorIG color = uint32_t(TruncInt64(val.valor));
    DString texto;
    const auto es = [&](const char* t) { return val.texto == t; };
    // "Transparent", "None"
    if (es(PtrIdiomaDef->DudazUZI[54]) || Sin_Estilo(val.texto) || es(PtrIdiomaDef->DudazUZI[163]) ||
        es(PtrIdiomaDef->Menu[337])) {  // "Variable"
        color = fondo;
        color.DescodificaColorSistema();
        texto = val.texto;
    } else {
        color.GetColorName(texto);
        color.DescodificaColorSistema();
        Rellena(idc, r, color);
        idc.SetPen(TColoresIG::Gray);
        idc.Rectangle_Vacio({r.left, r.top, r.right - 1, r.bottom - 1});
    }
    if (!con_texto || !texto.strlen()) return;
    r.Inflate(-1, 0);
    idc.SetTextColor(color.OppositeBW());
    Escribe(idc, texto, r);
}

void Pinta_Relleno(IDC& idc, const TRectIG& r, const TColorIG& tinta, const TValCampo& val) {
    const bool sin_estilo = Sin_Estilo(val.texto);
    if (val.texto.strlen()) {
        TRectIG t = r;
        if (!sin_estilo) t.left += r.Alto();
        idc.DrawTextA(val.texto, t, centred_vertically);
    }
    idc.SetPen(tinta, 1);
    if (!sin_estilo) {
        idc.SetHatchBrush(tinta, TruncInt(val.valor));
        idc.Rectangle(TRectIG(r.left + 3, r.top + 3, r.left + r.Alto() - 3, r.bottom - 3));
    }
    idc.SetBrush(tinta);
}

void Pinta_Transparencia(IDC& idc, TRectIG r, const TValCampo& val) {
    if (Sin_Estilo(val.texto)) return Escribe(idc, val.texto, r);
    const int gris = std::clamp(TruncInt(256 - val.valor), 0, 255);
    const TColorIG color(gris, gris, gris);
    r.Inflate(-2, -2);
    Rellena(idc, r, color);
    idc.SetTextColor(color.OppositeBW());
    Escribe(idc, DString().itoa(RoundIntI(val.valor)), r);
}

void Pinta_Linea(IDC& idc, const TRectIG& r, const TColorIG& fondo, const TColorIG& tinta,
                 const TValCampo& val) {
    const int estilo = val.AsInteger();
    const TDibIG* patron = val.dib ? val.dib : StandardIDCStyles.GetDibLineStyleId(estilo, -1);
    const int alto = patron ? std::abs(patron->Height()) : estilo == 7 ? 7 : estilo > 5 ? 3 : 1;
    const int grosor = int(float(std::min(alto, r.Alto() - 2)) * idc.screen_scale);
    idc.SetPen(tinta, grosor, std::max(estilo, 0), val.dib);
    idc.SetTextColor(tinta);
    idc.SetBrush(fondo);
    TRectIG t = r;
    if (!Sin_Estilo(val.texto) && estilo >= 0) {
        const TPointIG medio = r.Centro();
        const TPointIG muestra[] = {{r.left, medio.y}, {medio.x - 5, medio.y}};
        idc.Polyline(muestra, 2, nullptr, grosor);
        t.left = medio.x;
    }
    if (val.texto.strlen()) Escribe(idc, val.texto, t);
    idc.SetPen(tinta, 1);
}

TDibIG* Imagen_de(TEnumCampo campo, TEnumTipoMagnitudes magnitud, const TValCampo& val) {
    TDibIG* dib = val.dib;
    if (magnitud == MAG_Icono_3D && CamposHooks.Icono_3D)
        if (TDibIG* icono = CamposHooks.Icono_3D(val.texto)) dib = icono;
    if (dib) return dib;
    if (campo == CAMPO_PhotoPicture) return static_cast<TDibIG*>(val.objeto);
    if (!val.texto.strlen() || val.texto == PtrIdiomaDef->Balizas[26]) return nullptr;  // "No icon"
    return CacheBMP->Carga_DIB_searching(TStringNomFitx(val.texto), true);
}

void Pinta_Imagen(IDC& idc, const TRectIG& r, const TColorIG& fondo, const TColorIG& tinta, const TDibIG* dib,
                  const DString& nombre, bool con_texto) {
    constexpr uint32_t magenta = 0xFF00FF;
    if ((fondo.color & 0xFFFFFF) != magenta) Rellena(idc, r, fondo);
    TRectIG t(r.left, r.top + 1, r.right, r.bottom - 1);
    const TSizeIG lado = dib ? TSizeIG{dib->RectRot().Ancho(), std::abs(dib->RectRot().Alto())} : TSizeIG{};
    if (lado.cx > 0 && lado.cy > 0) {
        TRectIG destino(TPointIG(r.left + 1, r.top + 1), lado);
        if (r.Alto() < lado.cy)
            destino = TRectIG(TPointIG(r.left, r.top),
                              TSizeIG{int(int64_t{lado.cx} * r.Alto() / lado.cy), r.Alto()});
        TAdvStetchDIBitsData derecha;
        derecha.flags = TAdvStetchDIBitsData::Orienta;
        idc.PushClipRect(r);
        idc.StretchDIBits_Adv(destino, TRectIG(0, 0, dib->Width(), std::abs(dib->Height())), *dib, &derecha);
        idc.PopClipRect();
        t.left = destino.right + 3;
    }
    if (!con_texto) return;
    idc.SetBkColor(fondo);
    idc.SetTextColor(tinta);
    Escribe(idc, TStringNomFitx(nombre).nom_fitx_sinext(), t, con_fondo);
}

}  // namespace

bool TElementoGPS::HayPintaPropiedad(TEnumCampo campo) {
    switch (Magnitud_Campo(campo)) {
        case MAG_Color:
        case MAG_Icono:
        case MAG_Tipo_Relleno:
        case MAG_Tipo_Linea:
        case MAG_Transparencia:
        case MAG_Imagen:
        case MAG_Icono_3D:
        case MAG_Hipsometrico:
            return true;
        default:
            return false;
    }
}

bool TElementoGPS::PintaPropiedad(IDC& idc, const TRectIG& r, TColorIG& fondo, TColorIG& tinta,
                                  TEnumCampo campo, TValCampo* dado, bool con_texto) {
    if (!HayPintaPropiedad(campo)) return false;
    TValCampo val;
    if (dado)
        val = *dado;
    else
        Retorna_Val_Campo_Global1(campo, val, false, false);

    const TEnumTipoMagnitudes magnitud = Magnitud_Campo(campo);
    switch (magnitud) {
        case MAG_Color:
            Pinta_Color(idc, r, fondo, val, con_texto);
            return true;
        case MAG_Tipo_Relleno:
            Pinta_Relleno(idc, r, tinta, val);
            return false;
        case MAG_Transparencia:
            Pinta_Transparencia(idc, r, val);
            return false;
        case MAG_Tipo_Linea:
            Pinta_Linea(idc, r, fondo, tinta, val);
            return false;
        case MAG_Icono:
        case MAG_Imagen:
        case MAG_Icono_3D:
            Pinta_Imagen(idc, r, fondo, tinta, Imagen_de(campo, magnitud, val), val.texto, con_texto);
            return true;
        default:
            return false;
    }
}

// Icon or short name, then the value, one field behind the other.
void TElementoGPS::Pinta_Lista_Campos(IDC& idc, const TRectIG& r, const TCampos& campos) {
    const TDibIG* tira = CacheBMP->Carga_DIB_symbols_skins("buttonsCampos16.png");
    const int lado = tira ? std::abs(tira->Height()) : 0;
    const int alto = idc.GetTextExtent("W").cy;
    const float escala = idc.screen_scale > 1.1f ? (idc.screen_scale - 1) * 0.5f + 1 : idc.screen_scale;
    const int medio = (r.top + r.bottom) / 2;
    int x = r.left;
    for (const TDatosCampo& d : campos) {
        DString texto;
        const int icono = IDicon_Campo(d.campo);
        if (icono > 0 && tira) {
            const int ancho = int(float(lado) * escala);
            TRectIG destino;
            destino.Set_Center(TPointIG(x + ancho / 2, medio));
            destino.Resize_Center(ancho, ancho);
            idc.StretchDIBits_Transparent(destino, TRectIG(icono * lado, 0, (icono + 1) * lado, lado), *tira);
            x += ancho;
        } else {
            Abreviacion_Campo(d.campo, texto);
            texto << ": ";
        }
        TValCampo val;
        Retorna_Val_Campo_Global1(d.campo, val, false, true);
        texto << val.texto;
        TRectIG caja(x, medio - alto / 2, r.right, medio - alto / 2 + alto);
        idc.DrawTextA(texto, caja, centred_vertically);
        x += idc.GetTextExtent(texto).cx + 5;
    }
}
