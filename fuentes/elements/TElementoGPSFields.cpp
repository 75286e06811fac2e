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

bool TElementoGPS::Retorna_Val_Campo_Global1(TEnumCampo field, TValCampo& val, bool international,
                                             bool withUnit) {
    // Has to be a named object: it lives until the return and so covers the call below, while a
    // temporary would be gone after its own statement.
    const FiguresForPrograms plain(international);  // also those that an element writes itself
    TParamsRetValCampo p{international, withUnit, false, true};
    return Retorna_Val_Campo_Global2(field, val, p);
}

bool TElementoGPS::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& val, TParamsRetValCampo&) {
    if (field == CAMPO_Name)
        val.texto = nombre;
    else if (field == CAMPO_FileName)
        val.texto = nombre.nom_fitx_ext();
    else
        return false;
    return true;
}

TElementoGPS* TElementoGPS::Retorna_Val_Campo_Elemento(TEnumCampo) { return nullptr; }

// Without the :: the method would call itself without end.
TEnumTipoMagnitudes TElementoGPS::Magnitud_Campo(TEnumCampo field) const { return ::Magnitud_Campo(field); }

int TElementoGPS::GetComandaCampo(TEnumCampo field, DString&) { return GetCommandCampoReg(field); }

bool TElementoGPS::Campo_Global_Editable(TEnumCampo field) const {
    const TEnumTipoMagnitudes m = Magnitud_Campo(field);
    return m == MAG_CommandField || m == MAG_GroupField;
}

// ---- Values to choose from

// The files that the element could move to.
static bool ListFiles(TElementoGPS& e, VectorP<TValCampo>& values) {
    // The parent is taken as the file and its parent as the collection; if either is lacking, the
    // answer is false and the list stays as it was.
    TElementoGPS* file = e.GetPadre();
    TElementoGPS* collection = file ? file->GetPadre() : nullptr;
    if (!collection) return false;
    VectorP<TElementoGPS> children(100, 100, false);
    collection->ObtenHijos_Adv(children, nullptr);
    // The value is the address of the file as a double, which is exact up to 2^53, so a 48-bit
    // address comes back unchanged.
    for (TElementoGPS& h : children)
        if (h.Tipo() == file->Tipo())
            values.Anyade(new TValCampo(double(uintptr_t(&h)), h.nombre.nom_fitx_ext(), nullptr));
    return true;
}

bool TElementoGPS::Get_Lista_Campo(IDCcoord* idc, TEnumCampo field, VectorP<TValCampo>& values) {
    switch (Magnitud_Campo(field)) {
        case MAG_Color:
            // "Transparent"
            if (field == CAMPO_WaypointBackgroundColour)
                values.Anyade(new TValCampo(TColoresIG::White.color, PtrIdiomaDef->DudazUZI[54], nullptr));
            for (int i = 0; i < TColoresIG::num_colores_predeterminados; i++)
                values.Anyade(new TValCampo(TColoresIG::predeterminados[i].color, "", nullptr));
            return true;
        case MAG_MapScale: {
            if (!FieldHooks.ListScales) return false;
            TValCampo scale;
            Retorna_Val_Campo_Global1(field, scale, true, false);
            FieldHooks.ListScales(idc, scale.valor, values);
            return true;
        }
        default:
            return field == CAMPO_ElementFile && ListFiles(*this, values);
    }
}

// Builds the whole list just to learn whether there is one. The first argument is null, so an
// override of Get_Lista_Campo has to cope without an IDCcoord.
bool TElementoGPS::Hay_Lista_Campo(TEnumCampo field) {
    VectorP<TValCampo> values(10, 10);
    return Get_Lista_Campo(nullptr, field, values);
}

// The values are subtracted as doubles and the difference must stay under 0.001: 2.0004 finds the
// entry 2, but 2.002 doesn't. With no match, false is returned and the whole number is appended to
// whatever the text already holds.
bool TElementoGPS::GetValorStringCampo(TEnumCampo field, TValCampo& val) {
    VectorP<TValCampo> values(100, 100);
    if (Get_Lista_Campo(nullptr, field, values))
        for (const TValCampo& v : values)
            if (std::abs(float(v.valor - val.valor)) < 0.001f) {
                val.texto = v.texto;
                return true;
            }
    val.texto << TruncInt(val.valor);
    return false;
}

// ---- Several fields

void TElementoGPS::Obten_String_Campos(DString& text, const TCampos& fields, bool abbreviated) {
    text = "";
    DString fieldName;
    for (const TDatosCampo& d : fields) {
        if (abbreviated)
            Abreviacion_Campo(d.campo, fieldName);
        else
            Nombre_Campo(d.campo, fieldName);
        // New on each round, so a field without a value doesn't show the text of the one before.
        TValCampo val;
        Retorna_Val_Campo_Global1(d.campo, val, false, true);
        text << fieldName << ": " << val.texto << "  ";
    }
}

void TElementoGPS::InflaSubCampos(TCampos& fields) {
    for (TDatosCampo& d : fields) {
        // The order of the tests matters: GetCampos has to make the list before subcampos can be
        // followed for its count. A list that stays empty is dropped again; otherwise the same is
        // done one level down, which ends only when AnyadeSubCampos stops adding.
        if (!d.subcampos && !AnyadeSubCampos(d.GetCampos(), d.campo) && !d.subcampos->Numero())
            d.subcampos.reset();
        else
            InflaSubCampos(*d.subcampos);
    }
}
