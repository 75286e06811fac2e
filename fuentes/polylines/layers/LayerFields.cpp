/*
 * Lists, reads and changes the properties of a map layer, each named by a TEnumCampo value. Three
 * tables pair a field with its getter and setter, so NumberOf and ChangeField work from the same
 * rows, and fields that are more than a plain number are handled by hand beside them. Reading
 * gives a number and a text; an accepted change is followed by a refresh of what the layer derives
 * from its fields. The lists at the end supply the values a field can take, and the layers
 * themselves.
 */
#include "base/TRegistroUsuario.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/colours/FillStyles.h"
#include "polylines/feature/NumberField.h"
#include "polylines/feature/Transparency.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

using Layer = TCapaPolilineas;

// These rows act on whichever style AttrLines() or AttrLinesModif() returns, so a change reaches
// the day or the night style in force and leaves the other as it was. A negative transparency is
// read as 0.
constexpr NumberField<TAttrLines> kStyleFields[] = {
    MemberField<&TAttrLines::color>(CAMPO_LayerColour),
    MemberField<&TAttrLines::color_relleno>(CAMPO_LayerFillColour),
    MemberField<&TAttrLines::ancho_pix>(CAMPO_LayerWidthPixels),
    MemberField<&TAttrLines::ancho_metros>(CAMPO_LayerWidthOnGround),
    {CAMPO_LayerTransparency,
     [](const TAttrLines& style) -> double { return std::max(TransparencyOf(style), 0); }, &SetTransparency},
    MemberField<&TAttrLines::estilo_relleno>(CAMPO_LayerFillStyle),
    MemberField<&TAttrLines::estilo_linea>(CAMPO_LayerLineStyle),
};

constexpr NumberField<TAttrFont> kFontFields[] = {
    MemberField<&TAttrFont::tamanyo>(CAMPO_LayerFontSize),
    MemberField<&TAttrFont::justificacion>(CAMPO_LayerFontJust),
    MemberField<&TAttrFont::angulo>(CAMPO_LayerFontOrientation),
};

// Visibility is a bit, which a member pointer cannot name, hence its own pair of functions. The
// setter keeps the lowest bit of the whole part: 1.0 shows the layer, 2.0 hides it.
constexpr NumberField<Layer> kOwnFields[] = {
    {CAMPO_LayerVisible, [](const Layer& layer) -> double { return layer.bits.visible; },
     [](Layer& layer, double value) { layer.bits.visible = TruncInt(value) & 1; }},
    MemberField<&Layer::zoom_dist>(CAMPO_LayerShowUpToScale),
    MemberField<&Layer::zoom_prox>(CAMPO_LayerShowFromScale),
    MemberField<&Layer::clase_ruta>(CAMPO_LayerKindOfRoad),
    MemberField<&Layer::velocidad>(CAMPO_LayerHighestSpeed),
    MemberField<&Layer::etiquetar>(CAMPO_LayerShowName),
    MemberField<&Layer::ver_subcapas>(CAMPO_LayerShowSublayers),
    MemberField<&Layer::opciones_relleno>(CAMPO_LayerFillOptions),
    MemberField<&Layer::altura>(CAMPO_LayerAltitude),
};

const char* UnsetText() { return PtrIdiomaDef->Mapas[164]; }    // "Not set"
const char* NoIconText() { return PtrIdiomaDef->Balizas[26]; }  // "No icon"

// Asks the tables first and then the figures that are worked out on request. An empty result means
// that the field has no number here, which the caller must tell apart from a real 0.
std::optional<double> NumberOf(Layer& layer, TEnumCampo field) {
    if (const auto* row = FindField(kStyleFields, field)) return row->get(*layer.AttrLines());
    if (const auto* row = FindField(kFontFields, field)) return row->get(layer.attr_font);
    if (const auto* row = FindField(kOwnFields, field)) return row->get(layer);
    // This figure and the two below have no row in a table, so ChangeField refuses them.
    if (field == CAMPO_LayerNumberOfObjects) return layer.NumEntidadesTotal();
    if (field == CAMPO_LayerDimension) return layer.dim;
    if (field == CAMPO_ElementMemoryInUse) return double(layer.MemoriaUsada());
    return std::nullopt;
}

// Features name their layer by number, so they have to be renumbered along with it or they would
// lose it. Without a set there is only the layer's own number to change.
void ChangeId(Layer& layer, int id) {
    if (TCjtoPolilineasCoords* set = layer.GetPolilineas())
        for (TPolilineaCoords& feature : set->lineas) {
            // Layers with es_clase are matched through the feature's nivel, the others through
            // capa_id. Going from 5 to 9, an ordinary layer moves the features with capa_id 5 and
            // leaves a nivel of 5 alone.
            if (layer.es_clase && feature.nivel == layer.idcapa) feature.nivel = uint8_t(id);
            if (!layer.es_clase && feature.capa_id == layer.idcapa) feature.capa_id = id;
        }
    // Comes last because the loop still compares with the former number.
    layer.idcapa = id;
}

void ChangeIcon(Layer& layer, const TStringNomFitx& file) {
    // The same text stands for a missing icon when the field is read, so handing that text back
    // clears the icon.
    const bool none = file == NoIconText();
    // The picture goes into the style in force alone, whereas the file name below is one for the
    // whole layer.
    layer.AttrLinesModif()->icono = none ? nullptr : CacheBMP->Carga_DIB_searching(file, true);
    layer.fitx_icono = none ? DString() : file.nom_fitx_sinext();
}

// Returns false, with the layer untouched, for a field that cannot be changed here. Fields from
// the tables take the number in valor; the text matters only to the branches below them.
bool ChangeField(Layer& layer, TEnumCampo field, const TValCampo& value) {
    // A text, if there is one, wins over the number: "12" gives 12 whatever valor holds, and an
    // empty text with 7.9 gives 7.
    const int whole = value.texto.strlen() ? value.texto.atoi() : TruncInt(value.valor);
    if (const auto* style = FindField(kStyleFields, field)) {
        style->set(*layer.AttrLinesModif(), value.valor);
    } else if (const auto* font = FindField(kFontFields, field)) {
        font->set(layer.attr_font, value.valor);
    } else if (const auto* own = FindField(kOwnFields, field)) {
        own->set(layer, value.valor);
    } else if (field == CAMPO_LayerType) {
        ChangeId(layer, whole);
    } else if (field == CAMPO_LayerGlobalType) {
        layer.tipo_global = whole;
    } else if (field == CAMPO_LayerName) {
        layer.nombre = value.texto;
        // The translated names are dropped because LineOf prefers them when it writes the layer;
        // kept, they would bring the former name back after saving and loading.
        layer.nombre_idiomas = "";
    } else if (field == CAMPO_LayerNameLanguages) {
        layer.nombre_idiomas = value.texto;
    } else if (field == CAMPO_LineIcon) {
        ChangeIcon(layer, value.texto);
    } else {
        return field == CAMPO_LayerFontType;
    }
    return true;
}

}  // namespace

void TCapaPolilineas::Obten_Campos_Props(TCampos& fields) {
    const bool plain = !es_clase, prototype = plain && EsModoProto();
    // The order here is the order in which the fields are added. Some depend on other values: the
    // highest speed needs a non-zero clase_ruta, and transparency a fill style below 1.
    const std::pair<TEnumCampo, bool> offered[] = {
        {CAMPO_LayerName, true},
        {CAMPO_LayerType, true},
        {CAMPO_LayerVisible, true},
        {CAMPO_LayerGlobalType, prototype},
        {CAMPO_LayerColour, plain},
        {CAMPO_LayerFillColour, plain},
        {CAMPO_LayerShowUpToScale, true},
        {CAMPO_LayerShowFromScale, true},
        {CAMPO_LayerWidthPixels, plain},
        {CAMPO_LayerWidthOnGround, plain},
        {CAMPO_LayerFillStyle, plain},
        {CAMPO_LineIcon, plain},
        {CAMPO_LayerLineStyle, plain},
        {CAMPO_LayerTransparency, plain && AttrLines()->FillStyle() < 1},
        {CAMPO_LayerKindOfRoad, plain},
        {CAMPO_LayerHighestSpeed, plain && clase_ruta},
        {CAMPO_LayerNumberOfObjects, plain},
        {CAMPO_LayerShowName, plain},
        {CAMPO_LayerAltitude, plain},
        {CAMPO_LayerShowSublayers, prototype && subcapas},
        {CAMPO_LayerFillOptions, prototype},
        {CAMPO_LayerFontSize, prototype},
        {CAMPO_LayerFontType, prototype},
        {CAMPO_LayerFontJust, prototype},
        {CAMPO_LayerFontOrientation, prototype},
        {CAMPO_LayerDimension, prototype},
    };
    for (const auto& [field, shown] : offered)
        if (shown) fields.Anyade(field);
}

bool TCapaPolilineas::Campo_Global_Editable(TEnumCampo field) const {
    return field != CAMPO_LayerNumberOfObjects && field != CAMPO_LayerDimension &&
           field != CAMPO_ElementMemoryInUse;
}

// Fills in the number first, then lets the switch supply texts that need special care. A case that
// returns keeps its own text, and one that breaks goes on to the general formatting below.
bool TCapaPolilineas::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    const std::optional<double> number = NumberOf(*this, field);
    value.texto = "";
    value.valor = number.value_or(0);
    switch (int(field)) {
        case CAMPO_LayerType:
        case CAMPO_LayerGlobalType:
            // Neither field is known to NumberOf, so the number is set here and then written out
            // as the text.
            value.valor = field == CAMPO_LayerType ? idcapa : tipo_global;
            value.texto = int(value.valor);
            return true;
        case CAMPO_LayerName:
            value.texto = Nom__Elemento();
            return true;
        case CAMPO_LayerNameLanguages:
            value.texto = nombre_idiomas;
            return true;
        case CAMPO_LayerFontType:
            return true;
        case CAMPO_LineIcon:
            value.dib = AttrLines()->icono;
            value.texto = value.dib ? value.dib->nom_fitx.nom_fitx_sinext() : DString(NoIconText());
            return true;
        case CAMPO_LayerFillStyle:
            // A negative fill style is raised to 0 before its name is looked up, since the tables
            // hand it over unchanged.
            value.valor = std::max(AttrLines()->FillStyle(), 0);
            [[fallthrough]];
        case CAMPO_LayerLineStyle:
        case CAMPO_LayerKindOfRoad:
            GetValorStringCampo(field, value);
            return true;
        case CAMPO_LayerColour:
        case CAMPO_LayerFillColour:
            if (TAttrLines::IsSet(uint32_t(value.valor))) break;
            value.texto = UnsetText();
            return true;
        case CAMPO_LayerWidthPixels:
        case CAMPO_LayerWidthOnGround:
            // A negative width means that none was given; 0 and above are formatted as numbers.
            if (value.valor >= 0) break;
            value.texto = UnsetText();
            return true;
        case CAMPO_LayerShowUpToScale:
        case CAMPO_LayerShowFromScale:
            // Limits below 0.0001, such as 0 or -1, count as none, while 2.5 is formatted like
            // other numbers.
            if (value.valor >= 0.0001) break;
            value.texto = PtrIdiomaDef->DudazUZI[143];  // "No limit"
            return true;
    }
    // Reached by the cases that break and by fields without a case; with no number either, the
    // call fails.
    if (number)
        Prepara_String_Campo(field, value, p);
    else
        value.texto = "Internal Error";
    return number.has_value();
}

bool TCapaPolilineas::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString&) {
    if (!ChangeField(*this, field, value)) return false;
    // The scale limits in pixels per metre and the brush are copies worked out from the fields, so
    // both are renewed after each accepted change, whichever field it was.
    UpdateEscalasMPix();
    UpdateBrush();
    TeModifique();
    return true;
}

bool TCapaPolilineas::Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& values) {
    // Numbers the names from 0 in their order, so the position of a name is the value that goes
    // with it.
    const auto offer = [&](const auto& names) {
        int number = 0;
        for (const char* name : names) values.Anyade(new TValCampo(number++, name, nullptr));
    };
    if (field == CAMPO_LayerKindOfRoad) {
        constexpr auto kNotUsed = TIdiomaDefGPS::Mapas(22650);  // "Not used in routing"
        // The size of str_tipos_routing sets how many kinds are offered; their texts are reached
        // from the first one with Next.
        for (int kind = 0; kind < int(std::size(str_tipos_routing)); kind++)
            values.Anyade(new TValCampo(kind, kNotUsed.Next(kind).c_str(), nullptr));
    } else if (field == CAMPO_LayerFillStyle) {
        VectorS<DString> names;
        RetornaStringTexturas(names);
        offer(names);
    } else if (field == CAMPO_LayerLineStyle) {
        CacheBMP->Get_Lista_PenStyles(values, false);
    } else if (field == CAMPO_LineIcon) {
        CacheBMP->Get_Lista_Iconos_Wpts(values, true, false);
    } else {
        return TElementoGPS::Get_Lista_Campo(dc, field, values);
    }
    return true;
}

bool TCapasPolilineas::Get_Lista_Campo(IDCcoord*, TEnumCampo, VectorP<TValCampo>& values) {
    ForEachLayer([&](TCapaPolilineas& layer) {
        DString name;
        layer.Nom__Elemento(name);
        // Each entry carries the layer's id as its number and the layer itself in objeto, reached
        // through the index that Anyade returns.
        values[values.Anyade(new TValCampo(layer.idcapa, name, nullptr))].objeto = &layer;
    });
    return true;
}

// Answers for the list as a whole. Only the memory in use is a number that needs formatting; for
// an unknown field the value is left as it came.
bool TCapasPolilineasMain::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value,
                                                     TParamsRetValCampo& p) {
    if (field == CAMPO_LayersFileName) {
        value.texto = nombre_fitx;
    } else if (field == CAMPO_LayersLanguages) {
        value.texto = idiomas.lista;
    } else if (field == CAMPO_ElementMemoryInUse) {
        value.valor = double(MemoriaUsada());
        Prepara_String_Campo(field, value, p);
    } else {
        return false;
    }
    return true;
}
