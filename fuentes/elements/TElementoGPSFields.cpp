// What every element answers about its fields.
#include <cmath>
#include <cstdint>

#include "base/DecimalMark.h"
#include "elements/TElementoGPS.h"
#include "elements/fields/FieldHooks.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/colours/TColorIG.h"
#include "geo/math/Rounding.h"

bool TElementoGPS::Retorna_Val_Campo_Global1(TEnumCampo campo, TValCampo& val, bool internacional,
                                             bool con_unidad) {
    const FiguresForPrograms plain(internacional);  // also those that an element writes itself
    TParamsRetValCampo p{internacional, con_unidad, false, true};
    return Retorna_Val_Campo_Global2(campo, val, p);
}

bool TElementoGPS::Retorna_Val_Campo_Global2(TEnumCampo campo, TValCampo& val, TParamsRetValCampo&) {
    if (campo == CAMPO_Name)
        val.texto = nombre;
    else if (campo == CAMPO_FileName)
        val.texto = nombre.nom_fitx_ext();
    else
        return false;
    return true;
}

TElementoGPS* TElementoGPS::Retorna_Val_Campo_Elemento(TEnumCampo) { return nullptr; }

TEnumTipoMagnitudes TElementoGPS::Magnitud_Campo(TEnumCampo campo) const { return ::Magnitud_Campo(campo); }

int TElementoGPS::GetComandaCampo(TEnumCampo campo, DString&) { return GetCommandCampoReg(campo); }

bool TElementoGPS::Campo_Global_Editable(TEnumCampo campo) const {
    const TEnumTipoMagnitudes m = Magnitud_Campo(campo);
    return m == MAG_CommandField || m == MAG_GroupField;
}

// ---- Values to choose from

// The files that the element could move to.
static bool ListFiles(TElementoGPS& e, VectorP<TValCampo>& values) {
    TElementoGPS* fichero = e.GetPadre();
    TElementoGPS* collection = fichero ? fichero->GetPadre() : nullptr;
    if (!collection) return false;
    VectorP<TElementoGPS> hijos(100, 100, false);
    collection->ObtenHijos_Adv(hijos, nullptr);
    for (TElementoGPS& h : hijos)
        if (h.Tipo() == fichero->Tipo())
            values.Anyade(new TValCampo(double(uintptr_t(&h)), h.nombre.nom_fitx_ext(), nullptr));
    return true;
}

bool TElementoGPS::Get_Lista_Campo(IDCcoord* idc, TEnumCampo campo, VectorP<TValCampo>& values) {
    switch (Magnitud_Campo(campo)) {
        case MAG_Color:
            // "Transparent"
            if (campo == CAMPO_WaypointBackgroundColour)
                values.Anyade(new TValCampo(TColoresIG::White.color, PtrIdiomaDef->DudazUZI[54], nullptr));
            for (int i = 0; i < TColoresIG::num_colores_predeterminados; i++)
                values.Anyade(new TValCampo(TColoresIG::predeterminados[i].color, "", nullptr));
            return true;
        case MAG_MapScale: {
            if (!FieldHooks.ListScales) return false;
            TValCampo escala;
            Retorna_Val_Campo_Global1(campo, escala, true, false);
            FieldHooks.ListScales(idc, escala.valor, values);
            return true;
        }
        default:
            return campo == CAMPO_ElementFile && ListFiles(*this, values);
    }
}

bool TElementoGPS::Hay_Lista_Campo(TEnumCampo campo) {
    VectorP<TValCampo> values(10, 10);
    return Get_Lista_Campo(nullptr, campo, values);
}

bool TElementoGPS::GetValorStringCampo(TEnumCampo campo, TValCampo& val) {
    VectorP<TValCampo> values(100, 100);
    if (Get_Lista_Campo(nullptr, campo, values))
        for (const TValCampo& v : values)
            if (std::abs(float(v.valor - val.valor)) < 0.001f) {
                val.texto = v.texto;
                return true;
            }
    val.texto << TruncInt(val.valor);
    return false;
}

// ---- Several fields

void TElementoGPS::Obten_String_Campos(DString& texto, const TCampos& campos, bool abbreviated) {
    texto = "";
    DString fieldName;
    for (const TDatosCampo& d : campos) {
        if (abbreviated)
            Abreviacion_Campo(d.campo, fieldName);
        else
            Nombre_Campo(d.campo, fieldName);
        TValCampo val;
        Retorna_Val_Campo_Global1(d.campo, val, false, true);
        texto << fieldName << ": " << val.texto << "  ";
    }
}

void TElementoGPS::InflaSubCampos(TCampos& campos) {
    for (TDatosCampo& d : campos) {
        if (!d.subcampos && !AnyadeSubCampos(d.GetCampos(), d.campo) && !d.subcampos->Numero())
            d.subcampos.reset();
        else
            InflaSubCampos(*d.subcampos);
    }
}
