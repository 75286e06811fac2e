/*
 * Shows, checks and stores the option rows that stand for one setting, or for the user's unit of a
 * magnitude. The constructor settles the row's magnitude and registers its field; from then on the
 * magnitude decides how text and number are turned into each other. Reading goes from the stored
 * text to a number and then to a named value or a text in the user's units. Storing goes the other
 * way: check what was typed, convert it, and hand the text to the view or, without one, to the
 * settings. Unit rows have no stored text here and leave each of these paths at the start.
 */
#include "view/options/TCampoConfigAdv.h"

#include <cmath>

#include "base/DecimalMark.h"
#include "base/TTemps.h"
#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "drawing/IDC.h"
#include "elements/TElementoGPS.h"
#include "elements/colours/TColorVariableHipsometrico.h"
#include "elements/fields/FieldFormat.h"
#include "files/markup/TItemXML.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/math/Rounding.h"
#include "settings/PlatformFilter.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "view/TVisor_VarnoGPS_Comun.h"

// An empty filter is found in any text, so clearing the search brings all rows back. The accents
// are taken off a copy of the filter.
bool cSearchStr(const DString& text, const DString& filter) {
    DString simple = filter;
    simple.SimplificaAcentosEnyesEtc();
    return !filter.strlen() || text.strstrpos(simple, 0, false, true, true) >= 0;
}

// The result is also kept in `encontrado`, which EsVisible reads later.
bool TCampoConfigBase::SetSearchFilter(const DString& filter) {
    DString name;
    Nombre_Campo(campo, name);
    return encontrado = cSearchStr(name, filter);
}

// Numbers and texts fall to MAG_None, which further on means that they are stored as typed,
// without a unit.
static TEnumTipoMagnitudes ClassMagnitude(int kind) {
    switch (kind) {
        case CO_Counter:
        case CO_List:
            return MAG_Counter;
        case CO_Boolean:
            return MAG_Boolean;
        case CO_Folder:
            return MAG_Path;
        case CO_File:
            return MAG_FileName;
        case CO_Percentage:
            return MAG_Percentage;
        case CO_Color:
            return MAG_Color;
        case CO_ColourScale:
            return MAG_ColourScale;
        default:
            return MAG_None;
    }
}

TEnumTipoMagnitudes MagnitudeOfRadius() {
    const TEnumUnidades chosen = Unidades.Unidad_Por_Defecto(MAG_Radio);
    return chosen == UNI_Metre || chosen == UNI_Foot ? MAG_Radio : MAG_Altitude;
}

// A magnitude that is given wins over the kind. A unit row keeps MAG_Radio, because it chooses
// that very unit; replaced by the altitude's, it would change the wrong one.
static TEnumTipoMagnitudes RowMagnitude(int kind, TEnumTipoMagnitudes given) {
    if (given == MAG_None) return ClassMagnitude(kind);
    return given == MAG_Radio && kind != CO_Unit ? MagnitudeOfRadius() : given;
}

TCampoConfigAdv::TCampoConfigAdv(const DString& name, int kind, const DString& sec, const DString& key,
                                 const DString& c3, TEnumTipoMagnitudes quantity, const DString& commandParam,
                                 TVisor_VarnoGPS_Comun* view, int show)
    : TCampoConfigBase(view), class_(kind), sec_(sec), key_(key), magnitude_(RowMagnitude(kind, quantity)) {
    // The key identifies the field, so rows that share section and key are told apart by `c3` and
    // the command. Section "Map", key "Zoom" and command "120,abc" give
    // "CnfA::Map/Zoom/c=120,abc", with command 120 and parameter "abc".
    DString registered;
    if (kind == CO_Unit) {
        registered << "CnfU::" << int(quantity);
    } else {
        registered << "CnfA::" << sec << "/" << key;
        if (c3.strlen()) registered << "/" << c3;
    }
    DString label = name;
    if (commandParam.strlen()) {
        registered << "/c=" << commandParam;
        // Reading the number stops at the comma. Without a comma the parameter stays empty.
        command = commandParam.atoi();
        if (const int comma = commandParam.strchr(','); comma >= 0)
            parameter = commandParam.SubString(comma + 1);
        if (!label.strlen()) NomComanda(command, label, parameter);
    }
    campo = RegistraCampo(registered, label, magnitude_, -1, command, show);
}

// An item lacking its id or text, or meant for another platform, is left out. The id is the number
// that the setting holds when this text is shown.
void TCampoConfigAdv::Anyade_Value(const TItemXML& item) {
    if (VerificaPlataform(item) && *item["id"] && *item["Text"])
        values_.Anyade(new TValCampo(Datof(item["id"]), item["Text"], nullptr));
}

// ---- Reading

bool TCampoConfigAdv::Retorna_Val_Campo_Global0(TValCampo& val, bool withUnit) {
    if (class_ == CO_Unit) {
        const TEnumUnidades chosen = Unidades.Unidad_Por_Defecto(magnitude_);
        val.texto = Unidades.Nombre_Unidad(chosen, true);
        // The search stops only at the chosen unit, so that unit must be in the list of its
        // magnitude.
        int place = 0;  // in the list
        while (Unidades.UnitInList(magnitude_, place) != chosen) place++;
        val.valor = place;
        return true;
    }
    // The precision belongs to the string that GetValorStr fills, so it has to be set first.
    val.texto.SetPrecision_Floats(7);
    Config->GetValorStr(sec_, key_, val.texto);
    val.valor = val.texto.atof();
    // The number is taken before the decimal mark is put in, as a comma would cut its fraction
    // off.
    if (class_ == CO_Number) {
        val.texto.Print_Float_NoZeros(val.valor);
        val.texto = WithDecimalMark(val.texto);
    }
    // Times and dates are stored as text, of which atof reads only the first digits: "01:30:00"
    // would be 1. They are therefore read again in their own format, a date as seconds since 1970.
    if (magnitude_ == MAG_Duration) {
        TDifTemps t;
        t.Lee_Hora(val.texto);
        val.valor = t;
    } else if (magnitude_ == MAG_Date) {
        TTemps t;
        t.Lee_Fecha_mmm_Hora(val.texto);
        val.valor = t.Segs1970();
        t.A_str_dd_mm_aaaa(val.texto);
    }
    // Named values come before any formatting, and the match ends the reading. The small tolerance
    // absorbs rounding between the two texts. The name is translated at each reading, so it
    // follows the current language.
    for (const TValCampo& v : values_)
        if (std::abs(v.valor - val.valor) < 1e-6) {
            val.texto = v.texto;
            TIdiomaDef::Sustituye_Id_Idioma(val.texto);
            return true;
        }
    switch (magnitude_) {
        case MAG_Color:
        case MAG_Boolean:
            val.valor = val.texto.atoi();
            val.texto = "";
            break;
        case MAG_Counter:
            val.texto = "";
            break;
        case MAG_ColourScale:
            val.texto = " ";
            break;
        case MAG_Font:
            val.tipo = 4;
            break;
        default: {
            // Only here does `withUnit` count; the cases above give their text without asking for
            // it.
            TParamsRetValCampo p{false, withUnit};
            TElementoGPS::Prepara_String_Campo_S(campo, val, p, magnitude_);
        }
    }
    return true;
}

bool TCampoConfigAdv::Get_Lista_Campo(VectorP<TValCampo>& values) {
    if (class_ == CO_Unit) {
        VectorS<DString> names;
        Unidades.Rellena_Lista_Combo(names, magnitude_);
        for (int i = 0; i < names.Numero(); i++) values.Anyade(new TValCampo(i, names[i], nullptr));
        return true;
    }
    // Copies are handed out, so that translating them leaves the ids in `values_` as they were.
    for (const TValCampo& v : values_) {
        auto* copy = new TValCampo(v);
        TIdiomaDef::Sustituye_Id_Idioma(copy->texto);
        values.Anyade(copy);
    }
    return values.Numero() > 0;
}

// ---- Storing

bool TCampoConfigAdv::ChangeUnit(const TValCampo& val) {
    // The unit is recognised by its text, which must equal a name in the list; otherwise nothing
    // changes and the answer is false. Names and UnitInList must share one order, as the place
    // found in the first is used in the second.
    VectorS<DString> names;
    Unidades.Rellena_Lista_Combo(names, magnitude_);
    for (int i = 0; i < names.Numero(); i++)
        if (names[i] == val.texto) {
            Unidades.Cambia_Default_Unit(magnitude_, Unidades.UnitInList(magnitude_, i));
            if (!visor) return true;
            // The tracks are recalculated before the view is told of the change, so it repaints
            // with their new names.
            if (visor->DatosC && magnitude_ == MAG_Distance &&
                Config->Tracks.TrackLegMode == TVolGPS::kDistanceLegs)
                visor->Datos().tracks_RecalculaTodos();  // they are named after it
            visor->Datos_Modificados(nullptr);
            visor->Invalidate(nullptr);
            return true;
        }
    return false;
}

// What was typed, in the international unit.
static double ToInternational(TValCampo& val, TEnumTipoMagnitudes m) {
    // A value that comes without a unit counts as given in the user's. With feet chosen and metres
    // as international unit, 1000 becomes 304.8. `val` itself is changed and marked with the new
    // unit, so a second call would not convert it again.
    const TEnumUnidades international = Unidades.Unidad_Internacional(m);
    if (val.unidad == UNI_None || val.unidad == -1) val.unidad = Unidades.Unidad_Por_Defecto(m);
    if (val.unidad != UNI_None && val.unidad != international) {
        val.valor = Unidades.Convierte_a_Metrico(val.valor, m);
        val.unidad = international;
    }
    return val.valor;
}

// Only numbers may be typed there.
bool TCampoConfigAdv::IsNumber() const {
    // Dates, durations and map scales answer false, so they pass without the check of digits and
    // limits.
    switch (magnitude_) {
        case MAG_None:
            return class_ == CO_Number;
        case MAG_Distance:
        case MAG_Altitude:
        case MAG_Speed:
        case MAG_Angle:
        case MAG_Radio:
        case MAG_Counter:
        case MAG_Memory:
        case MAG_Percentage:
        case MAG_Depth:
            return true;
        default:
            return false;
    }
}

bool TCampoConfigAdv::Modifica_Campo_Global(TValCampo& val, DString& error) {
    if (class_ == CO_Unit) return ChangeUnit(val);
    DString t = val.texto;
    // Such a number is stored as the text typed, so its comma must become the point that atof
    // understands.
    if (class_ == CO_Number && magnitude_ == MAG_None) t.Sustituye(',', '.');
    // Rows with named values are exempt, since their text may be a name. An empty text passes here
    // and then counts as 0 if there is no magnitude: it is refused if `least` is 1.
    if (IsNumber() && t.strlen() && !values_.Numero() && !StartsNumber(t)) {
        error.Dsprintf(PtrIdiomaDef->Opciones[300], t.c_str());  // ""%s" is not a number."
        return false;
    }
    // The comparison comes before the conversion, so the limits apply in the unit of the value as
    // given. Written as a negation, it also refuses a value that is not a number.
    if (const double typed = magnitude_ == MAG_None ? t.atof() : val.valor;
        IsNumber() && !values_.Numero() && !(typed >= least && typed <= most)) {
        // "The number must be between %s and %s."
        error.Dsprintf(PtrIdiomaDef->Opciones[20100],
                       WithDecimalMark(DString().Dsprintf("%.10g", least)).c_str(),
                       WithDecimalMark(DString().Dsprintf("%.10g", most)).c_str());
        return false;
    }
    switch (magnitude_) {
        case MAG_None:
        case MAG_Path:
        case MAG_FileName:
        case MAG_Text2:
            break;
        case MAG_Distance:
        case MAG_Altitude:
        case MAG_Speed:
        case MAG_Angle:
        case MAG_MapScale:
        case MAG_Depth:
            t.Dsprintf("%.7f", ToInternational(val, magnitude_));
            break;
        case MAG_Radio:
        case MAG_Memory:
            t.Dsprintf("%.6f", ToInternational(val, magnitude_));
            break;
        case MAG_Color:
            // Eight hexadecimal digits, so 255 is stored as "0x000000FF".
            t.Dsprintf("0x%08X", unsigned(TruncInt64(val.valor)));
            break;
        case MAG_Duration:
            TDifTemps(val.valor).A_str_Hora(t, true, true, true, false);
            break;
        case MAG_Date:
            TTemps(val.valor).A_str_dd_mmm_aaaa__hora(t);
            break;
        case MAG_Counter:
        case MAG_Boolean:
        case MAG_Percentage:
            // Written from the number and not from the text, so a choice named "High" with id 2 is
            // stored as "2".
            t.Print_Float_NoZeros(val.valor);
            break;
        default:
            // Other magnitudes, such as fonts and colour scales, are not stored this way and their
            // setting stays untouched.
            return false;
    }
    if (visor)
        visor->Config_SetValorStr(sec_, key_, t);
    else
        Config->SetValorStr(sec_, key_, t);
    return true;
}

void TCampoConfigAdv::SetByDefault() {
    if (class_ != CO_Unit) Config->SetValorDefault(sec_, key_);
}

// ---- Searching, painting

bool TCampoConfigAdv::SetSearchFilter(const DString& filter) {
    // Section and key are searched only if the name fails; their result then replaces the false
    // that the base class left in `encontrado`.
    return TCampoConfigBase::SetSearchFilter(filter) ||
           (encontrado = cSearchStr(sec_, filter) || cSearchStr(key_, filter));
}

// The colours of heights, in the user's unit.
bool TCampoConfigAdv::PintaPropiedad(IDC& idc, const TRectIG& r, TColorIG&, TColorIG&) {
    constexpr int kRightOfValues = 35, kNarrowMargins = 2, kAlignRight = 2;
    if (magnitude_ != MAG_ColourScale) return false;
    const auto shown = [](double metres) { return Unidades.Convierte_a_Usuario(metres, MAG_Altitude); };
    TColorVariableParams scale;
    {
        // The lock lasts only while the scale is copied and is released before the slower
        // painting. Limits and steps are converted alike, or the colours would no longer match the
        // heights.
        const TCriticalSectionZKVEntra lock(colores_hipsometricos.crit);
        for (const TColorDeg& step : colores_hipsometricos.degradado)
            scale.degradado.Anyade(
                new TColorDeg{step.color, shown(step.valor_abs), shown(step.valor_rel), step.absoluto},
                scale.degradado.Numero());
        scale.minimo = shown(colores_hipsometricos.minimo);
        scale.maximo = shown(colores_hipsometricos.maximo);
    }
    TRectIG below = r;
    // Leaves one line of text free at the top for the unit.
    below.top += idc.GetTextExtent("0").cy;
    scale.Pinta_Escala_Colores(idc, below, kNoField, kNarrowMargins, nullptr);
    idc.SetTextAlign(kAlignRight);
    idc.TextOut(r.right - kRightOfValues, r.top,
                DString("[") << Unidades.Nombre_Unidad_Mag(MAG_Altitude) << "]");
    // The caller goes on painting with the same context, so the alignment is put back.
    idc.SetTextAlign(0);
    return true;
}
