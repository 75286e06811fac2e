/*
 * Shows a polyline feature's data as named fields and carries edits back into it. Two tables pair
 * numeric style and road fields with a getter and a setter; reading and changing search them
 * first, then handle the feature's remaining fields by hand, and pass what is left to the DBF row,
 * if there is one. The style and routing records can be absent, so reads check their pointers,
 * while changes get the record through Act_AttrLines() and RoutingInfo(). Which fields are listed
 * depends on geometry, holder, layer and mode.
 */
#include "base/TRegistroUsuario.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/dbf/TDatosShapeDBF.h"
#include "geo/colours/FillStyles.h"
#include "polylines/feature/NumberField.h"
#include "polylines/feature/Transparency.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

constexpr TEnumCampo kLevelField = CAMPO_PhotoZoomLevel;
// Road speeds are stored in whole km/h but their fields are in m/s, so this divides on reading and
// multiplies on writing.
constexpr double kKmhPerMs = 3.6;
constexpr int kLastPlainPenStyle = 5;  // the later ones are drawn in two colours

// ChangeField() also compares with this text: a colour edited to it is stored as -1. Display and
// comparison must therefore keep using the same entry.
const char* UnsetText() { return PtrIdiomaDef->Mapas[164]; }    // "Not set"
const char* NoIconText() { return PtrIdiomaDef->Balizas[26]; }  // "No icon"

using Style = TAttrLines;
// A row here is enough for a field to be read and changed; AddStyleFields() decides separately
// whether it is listed. Fill style and transparency are read through functions, so they can't be
// plain MemberField rows.
constexpr NumberField<Style> kStyleFields[] = {
    MemberField<&Style::color>(CAMPO_LineColour),
    MemberField<&Style::color_relleno>(CAMPO_LineFillColour),
    {CAMPO_LineFillStyle, [](const Style& s) -> double { return s.FillStyle(); },
     [](Style& s, double value) { StoreNumber(s.estilo_relleno, value); }},
    {CAMPO_LineTransparency, [](const Style& s) -> double { return TransparencyOf(s); }, &SetTransparency},
    MemberField<&Style::max_mpix>(CAMPO_LineShowUpToScale),
    MemberField<&Style::altura_techo>(CAMPO_LineCeiling),
    MemberField<&Style::altura>(CAMPO_LineAltitude),
    MemberField<&Style::ancho_pix>(CAMPO_LineWidthPixels),
    MemberField<&Style::ancho_metros>(CAMPO_LineWidthOnGround),
    MemberField<&Style::estilo_linea>(CAMPO_LineStyle),
};

using Road = TExtRoutingInfo;

template <uint8_t Road::*member>
constexpr NumberField<Road> SpeedField(TEnumCampo field) {
    // StoreNumber() cuts decimals, so the 0.001 guards against rounding loss: 50 km/h is read as
    // 13.888... m/s, and a product of 49.9999999 on the way back would otherwise be stored as 49.
    return {field, [](const Road& road) { return road.*member / kKmhPerMs; },
            [](Road& road, double value) { StoreNumber(road.*member, value * kKmhPerMs + 0.001); }};
}

template <int16_t Road::*member>
constexpr NumberField<Road> HouseField(TEnumCampo field) {
    // The member is signed, but house numbers use its full 16 bits: 40000 is stored as -25536 and
    // the cast to uint16_t reads it back as 40000. The plain setter suffices because it wraps the
    // same way.
    return {field, [](const Road& road) -> double { return uint16_t(road.*member); },
            MemberField<member>(field).set};
}

template <uint8_t flag>
constexpr NumberField<Road> FlagField(TEnumCampo field) {
    return {field, [](const Road& road) -> double { return (road.flags & flag) != 0; },
            [](Road& road, double value) {
                // Any non-zero value sets the bit, zero clears it, and the other flags in the byte
                // stay as they were.
                road.flags = uint8_t(value ? road.flags | flag : road.flags & ~flag);
            }};
}

// Numeric road fields, shared by PlainNumber() and ChangeField(). Postcodes and TMC are texts and
// go through RoadText() instead.
constexpr NumberField<Road> kRoadFields[] = {
    MemberField<&Road::id>(CAMPO_RoadId),
    SpeedField<&Road::speed>(CAMPO_RoadSpeed),
    MemberField<&Road::start_restrict_1>(CAMPO_RoadStartRestriction1),
    MemberField<&Road::start_restrict_2>(CAMPO_RoadStartRestriction2),
    MemberField<&Road::end_restrict_1>(CAMPO_RoadEndRestriction1),
    MemberField<&Road::end_restrict_2>(CAMPO_RoadEndRestriction2),
    HouseField<&Road::left_start_adress>(CAMPO_RoadLeftStartNumber),
    HouseField<&Road::left_end_adress>(CAMPO_RoadLeftEndNumber),
    HouseField<&Road::right_start_adress>(CAMPO_RoadRightStartNumber),
    HouseField<&Road::right_end_adress>(CAMPO_RoadRightEndNumber),
    MemberField<&Road::left_area_id>(CAMPO_RoadLeftAreaId),
    MemberField<&Road::right_area_id>(CAMPO_RoadRightAreaId),
    MemberField<&Road::net_category>(CAMPO_RoadNetCategory),
    FlagField<Road::Roundabout>(CAMPO_RoadRoundabout),
    FlagField<Road::Ramp>(CAMPO_RoadRamp),
    FlagField<Road::NoTrucks>(CAMPO_RoadNoTrucks),
    FlagField<Road::Tunnel>(CAMPO_RoadTunnel),
    FlagField<Road::Toll>(CAMPO_RoadToll),
    SpeedField<&Road::speed_limit>(CAMPO_RoadSpeedLimit),
};

// Returns a pointer to the member, so that reading and changing share one choice of fields; null
// means the field isn't a road text.
DString Road::*RoadText(TEnumCampo field) {
    return field == CAMPO_RoadLeftPostcode    ? &Road::left_postcode
           : field == CAMPO_RoadRightPostcode ? &Road::right_postcode
           : field == CAMPO_RoadTmc           ? &Road::tmc
                                              : nullptr;
}

bool IsColour(TEnumCampo field) { return field == CAMPO_LineColour || field == CAMPO_LineFillColour; }

bool IsInShapefile(const TPolilineaCoords& feature) {
    const TElementoGPS* holder = feature.padre;
    // A polyline set without a name can sit between the feature and the file, so the name is then
    // taken one level up: an unnamed set inside a holder called ROADS.SHP counts as a shapefile.
    // Only one such level is skipped.
    if (holder && holder->Tipo() == OBJ_PolylineSet && !holder->nombre.strlen()) holder = holder->padre;
    return holder && holder->nombre.es_extension("SHP");
}

void Add(TCampos& list, std::initializer_list<TEnumCampo> fields) {
    for (const TEnumCampo field : fields) list.Anyade(field);
}

void AddStyleFields(const TPolilineaCoords& feature, TCampos& list) {
    // Works on a copy or on default values, so listing the fields doesn't create a style record in
    // a feature that has none.
    const Style style = feature.attr_lines ? *feature.attr_lines : Style();
    const bool point = feature.tipo == POLIL__PUNTO, area = feature.IsArea();
    list.Anyade(CAMPO_LineColour);
    // The second colour serves two purposes: the fill of an area, and the other colour of pen
    // styles above 5.
    if (area || style.estilo_linea > kLastPlainPenStyle) list.Anyade(CAMPO_LineFillColour);
    if (area) list.Anyade(CAMPO_LineFillStyle);
    // Transparency is offered only while the fill style is 0 or negative; choosing a style of 1 or
    // more removes the field from the list.
    if (area && style.FillStyle() <= 0) list.Anyade(CAMPO_LineTransparency);
    point ? Add(list, {CAMPO_LineIcon, CAMPO_LineFont}) : Add(list, {CAMPO_LineStyle});
    list.Anyade(CAMPO_LineShowUpToScale);
    if (!point && !area) list.Anyade(CAMPO_LineDirection);
    Add(list, {CAMPO_LineCeiling, CAMPO_LineAltitude});
    if (!point) Add(list, {CAMPO_LineWidthPixels, CAMPO_LineWidthOnGround});
    if (!point && EsModoProto()) list.Anyade(CAMPO_LineAuxiliaryType);
}

void AddRoadFields(TCampos& list) {
    // Relies on the enumerators from CAMPO_RoadId to CAMPO_RoadRightAreaId being consecutive. One
    // inserted between them would appear in the list too, and needs a row in kRoadFields to be
    // read as a road number.
    for (int field = CAMPO_RoadId; field <= CAMPO_RoadRightAreaId; field++) list.Anyade(TEnumCampo(field));
    Add(list, {CAMPO_RoadLeftPostcode, CAMPO_RoadRightPostcode, CAMPO_RoadNetCategory, CAMPO_RoadRoundabout,
               CAMPO_RoadRamp, CAMPO_RoadNoTrucks, CAMPO_RoadTunnel, CAMPO_RoadToll, CAMPO_RoadTmc,
               CAMPO_RoadSpeedLimit});
}

bool ReadStyleField(TPolilineaCoords& feature, const NumberField<Style>& row, TValCampo& value,
                    TParamsRetValCampo& p) {
    const TEnumCampo field = row.field;
    // Altitude comes from Altura_Defecto() instead of the table's getter, so it has a value even
    // without a style record. Other fields read 0 in that case.
    value.valor = field == CAMPO_LineAltitude ? feature.Altura_Defecto()
                  : feature.attr_lines        ? row.get(*feature.attr_lines)
                                              : 0;
    // Must come before the test for unset values: a zero, a negative number or a missing style
    // record means "No limit" for this field, not "Not set".
    if (field == CAMPO_LineShowUpToScale && value.valor < 0.0001) {
        value.texto = PtrIdiomaDef->DudazUZI[143];  // "No limit"
        return true;
    }
    const bool isAltitude = field == CAMPO_LineAltitude || field == CAMPO_LineCeiling;
    // There are three notions of unset: colours and altitudes have their own tests, and other
    // numbers are unset when negative. A width of 0 is thus a real value, while -1 shows as "Not
    // set".
    const bool unset = IsColour(field) ? !Style::IsSet(uint32_t(value.valor))
                       : isAltitude    ? !Style::IsAltitude(value.valor)
                                       : value.valor < 0;
    if (unset || (!feature.attr_lines && field != CAMPO_LineAltitude))
        value.texto = UnsetText();
    else if (field == CAMPO_LineFillStyle || field == CAMPO_LineStyle)
        feature.GetValorStringCampo(field, value);
    else
        feature.Prepara_String_Campo(field, value, p);
    return true;
}

// The fields that are a number with a unit; none for any other.
std::optional<double> PlainNumber(TPolilineaCoords& feature, TEnumCampo field) {
    // A road field without a routing record reads as 0 instead of nullopt, so that the caller
    // still treats it as known.
    if (const auto* row = FindField(kRoadFields, field))
        return feature.ext_routing ? row->get(*feature.ext_routing) : 0;
    switch (field) {
        case CAMPO_LineLength:
        case CAMPO_LinePerimeter:
            // The perimeter of an area is measured afresh with its closing sides. For other
            // features both fields give the length, which is calculated only if the stored one is
            // practically zero.
            if (field == CAMPO_LinePerimeter && feature.IsArea()) return feature.Perimeter();
            return feature.longitud < 0.0001 ? feature.Calcula_Longitud() : feature.longitud;
        case CAMPO_LineArea:
            return std::abs(feature.Area());
        case CAMPO_LineNumberOfPoints:
            return feature.puntos.Numero();
        case CAMPO_LineAuxiliaryType:
            return feature.tipo_dato_aux;
        default:
            return std::nullopt;
    }
}

void ChangeLayer(TPolilineaCoords& feature, int id) {
    // A feature in a set is moved by the set itself. The steps below serve a feature without one,
    // which has to find its layer alone.
    if (TCjtoPolilineasCoords* set = feature.OwnerSet()) return set->MoveToLayer(feature, id);
    feature.capa_id = id;
    // Cleared before the search, so an id that isn't in the list leaves no layer instead of the
    // former one. Without a parent the list stays empty and the result is the same.
    feature.capa = nullptr;
    VectorP<TValCampo> layers;
    feature.Get_Lista_Campo(nullptr, CAMPO_LineLayer, layers);
    for (const TValCampo& layer : layers)
        if (layer.valor == id && !feature.capa) feature.capa = static_cast<TCapaPolilineas*>(layer.objeto);
}

// False: the field isn't the feature's own.
bool ChangeField(TPolilineaCoords& feature, TEnumCampo field, const TValCampo& value) {
    if (const auto* row = FindField(kStyleFields, field)) {
        // A colour may arrive as the "Not set" text, as digits in the text, or as the number
        // itself, tried in that order. The digits are read as 64 bits because an unsigned 32-bit
        // colour can exceed 2147483647.
        const double colour = value.texto == UnsetText() ? -1
                              : value.texto.is_numeric() ? double(value.texto.atoi64())
                                                         : value.valor;
        row->set(feature.Act_AttrLines(), IsColour(field) ? colour : value.valor);
    } else if (const auto* road = FindField(kRoadFields, field)) {
        road->set(feature.RoutingInfo(), value.valor);
    } else if (const auto text = RoadText(field)) {
        feature.RoutingInfo().*text = value.texto;
        // A postcode may also come as a number without text: 28001 becomes "28001". With an empty
        // text and a value of 0 the member is left empty.
        if (!value.texto.strlen() && value.valor) feature.RoutingInfo().*text = TruncInt(value.valor);
    } else if (field == CAMPO_LineDescription) {
        feature.nombre = value.texto;
        // The name is kept in two places, so the DBF row has to follow the feature's own name.
        if (feature.datos_dbf) feature.datos_dbf->SetName(value.texto);
    } else if (field == CAMPO_LineType) {
        feature.tipo = ETipoPolil(uint8_t(TruncInt(value.valor)));
    } else if (field == CAMPO_LineDirection) {
        StoreNumber(feature.sentido, value.valor);
    } else if (field == kLevelField) {
        StoreNumber(feature.nivel, value.valor);
    } else if (field == CAMPO_LineLayer || field == CAMPO_LineLayerId) {
        ChangeLayer(feature, TruncInt(value.valor));
    } else if (field == CAMPO_LineAuxiliaryType) {
        feature.SetTipoDatoAux(TruncInt(value.valor));
    } else if (field == CAMPO_LineIcon) {
        // The "No icon" text removes the icon; any other text is looked up in the bitmap cache.
        feature.Act_AttrLines().icono =
            value.texto == NoIconText() ? nullptr : CacheBMP->Carga_DIB_searching(value.texto, true);
    } else {
        // Tells Modifica_Campo_Global2() to try the DBF row.
        return false;
    }
    return true;
}

DString AltitudeText(double metres) {
    DString text;
    // Rounded after conversion to the user's unit, because TruncInt() alone would cut: 99.6 shows
    // as 100, not 99.
    text << TruncInt(std::round(Unidades.Convierte_a_Usuario(metres, MAG_Altitude))) << ' '
         << Unidades.Nombre_Unidad_Mag(MAG_Altitude);
    return text;
}

}  // namespace

// The three kinds that Get_Lista_Campo() offers to the user have translated names; the others show
// their identifier, and an unknown value gives "!!!".
const char* NomTipoPolig(ETipoPolil kind) {
    switch (kind) {
        case POLIL__NIVEL:
            return "POLIL__NIVEL";
        case POLIL__ARISTA:
            return "POLIL__ARISTA";
        case POLIL__RIO:
            return "POLIL__RIO";
        case POLIL__POLIGONO:
            return PtrIdiomaDef->Mapas[127];  // "Polygon"
        case POLIL__LINEA:
            return PtrIdiomaDef->Mapas[126];  // "Line"
        case POLIL__POLIGTRANGS:
            return "POLIL__POLIGTRANGS";
        case POLIL__LINEA_CERRADA:
            return "POLIL__LINEA_CERRADA";
        case POLIL__PUNTO:
            return PtrIdiomaDef->DudazUZI[3];  // "Point"
        default:
            return "!!!";
    }
}

void TPolilineaCoords::Obten_Campos_Props(TCampos& fields) {
    const bool shapefile = IsInShapefile(*this), hasRow = datos_dbf && datos_dbf->parser;
    // With a shapefile or a DBF row the feature's own fields go into a general group; otherwise
    // they stand directly in the list. From here on `own` is whichever of the two applies.
    TCampos& own = shapefile || hasRow ? fields.Anyade(CAMPO_LineGroupGeneral)->GetCampos() : fields;
    Add(own, {CAMPO_LineDescription, CAMPO_LineType, CAMPO_LineLayer});
    if (nivel != kNoLevel) own.Anyade(kLevelField);
    if (!shapefile) AddStyleFields(*this, own);
    if (IsArea())
        Add(own, {CAMPO_LineNumberOfPoints, CAMPO_LinePerimeter, CAMPO_LineArea});
    else if (tipo != POLIL__PUNTO)
        Add(own, {CAMPO_LineNumberOfPoints, CAMPO_LineLength});
    // Road fields need a plain line, a layer with clase_ruta set and the mode tested by
    // EsModoProto(); one missing condition hides the whole group.
    if (tipo == POLIL__LINEA && capa && capa->clase_ruta && EsModoProto())
        AddRoadFields(own.Anyade(CAMPO_LineRouting)->GetCampos());
    if (hasRow) datos_dbf->Obten_Campos_Props(fields.Anyade(CAMPO_LineGroupDbf)->GetCampos());
    InflaSubCampos(fields);
}

bool TPolilineaCoords::Campo_Global_Editable(TEnumCampo field) const {
    // Measurements, group headings and the font. ChangeField() has no branch for these, so if they
    // were let through, an edit would go on to the DBF row.
    constexpr TEnumCampo kDerived[] = {CAMPO_LineLength,   CAMPO_LineArea,     CAMPO_LineNumberOfPoints,
                                       CAMPO_LineFont,     CAMPO_LineRouting,  CAMPO_LineGroupGeneral,
                                       CAMPO_LineGroupDbf, CAMPO_LinePerimeter};
    if (bits.solo_lectura || IsReadOnlyElement(this) || std::ranges::count(kDerived, field)) return false;
    if (field == CAMPO_LineDescription && IsInShapefile(*this))  // it needs a column
        return datos_dbf && datos_dbf->HoldsName();
    // The DBF row, when present, has a say even over the feature's own fields, such as its
    // colours.
    return !datos_dbf || datos_dbf->Campo_Global_Editable(field);
}

bool TPolilineaCoords::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    // Both parts are reset first because some branches fill just one of them: a road text leaves
    // the number at 0.
    value.texto = "";
    value.valor = 0;
    if (const auto* row = FindField(kStyleFields, field)) return ReadStyleField(*this, *row, value, p);
    if (const std::optional<double> number = PlainNumber(*this, field)) {
        value.valor = *number;
        if (field == CAMPO_RoadNetCategory) value.texto = TruncInt(*number);
        Prepara_String_Campo(field, value, p);
        return true;
    }
    if (const auto text = RoadText(field)) {
        // Without a routing record the text stays empty, but the field is still reported as known.
        if (ext_routing) value.texto = *ext_routing.*text;
        return true;
    }
    switch (int(field)) {
        case CAMPO_LineDescription:
            value.texto = nombre;
            TIdiomaDef::Sustituye_Id_Idioma(value.texto);
            return true;
        case CAMPO_LineType:
            value.valor = tipo;
            value.texto = NomTipoPolig(tipo);
            return true;
        case CAMPO_LineDirection:
            value.valor = sentido;
            value.texto = sentido > 0 ? "+1" : sentido < 0 ? "-1" : "0";
            return true;
        case CAMPO_LineLayer:
        case kLevelField:
            value.valor = field == kLevelField ? nivel : capa_id;
            GetValorStringCampo(field, value);
            return true;
        case CAMPO_LineLayerId:
            value.valor = capa_id;
            value.texto = capa_id;
            return true;
        case CAMPO_LineIcon:
            value.dib = attr_lines ? attr_lines->icono : nullptr;
            value.texto = value.dib ? value.dib->nom_fitx.nom_fitx_sinext() : DString(NoIconText());
            return true;
        case CAMPO_LineFont:
            value.texto = attr_font && attr_font->fuente ? attr_font->fuente : UnsetText();
            return true;
        // Headings carry no value. Returning true here keeps them from being looked up in the DBF
        // row.
        case CAMPO_LineRouting:
        case CAMPO_LineGroupGeneral:
        case CAMPO_LineGroupDbf:
            return true;
        default:
            return datos_dbf && datos_dbf->Retorna_Val_Campo_Global2(field, value, p);
    }
}

bool TPolilineaCoords::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) {
    // Checked before anything is changed, so a name the DBF row can't hold leaves the feature as
    // it was, with the reason in `error`.
    if (field == CAMPO_LineDescription && IsInShapefile(*this) && datos_dbf &&
        !datos_dbf->CanHoldName(value.texto, error))
        return false;
    if (!ChangeField(*this, field, value)) {
        if (!datos_dbf || !datos_dbf->Modifica_Campo_Global2(field, value, error)) return false;
        // Reached only when the change went into the DBF row, after which the feature reads its
        // attributes again.
        Lee_Atributos_DBF(nullptr);
    }
    TeModifique();
    return true;
}

bool TPolilineaCoords::Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& values) {
    const auto offer = [&](double number, const char* text) {
        values.Anyade(new TValCampo(number, text, nullptr));
    };
    switch (int(field)) {
        case CAMPO_LineType:
            // A feature without vertices can't be made a point, so that kind is left out for it.
            for (const ETipoPolil kind : {POLIL__PUNTO, POLIL__POLIGONO, POLIL__LINEA})
                if (kind != POLIL__PUNTO || puntos.Numero()) offer(kind, NomTipoPolig(kind));
            return true;
        case CAMPO_LineFillStyle: {
            VectorS<DString> names;
            RetornaStringTexturas(names);
            // The numbers offered are the ones stored: -1 for no style, which ReadStyleField()
            // shows as unset, then the position of the name in the list.
            offer(-1, UnsetText());
            for (int i = 0; i < names.Numero(); i++) offer(i, names[i]);
            return true;
        }
        case CAMPO_LineLayer:
        case kLevelField:
            return padre && padre->Get_Lista_Campo(dc, field, values);
        case CAMPO_LineStyle:
            CacheBMP->Get_Lista_PenStyles(values, true);
            return true;
        case CAMPO_LineIcon:
            CacheBMP->Get_Lista_Iconos_Wpts(values, true, false);
            return true;
        default:
            // The base class is asked only if the DBF row is absent or has no list for the field.
            return (datos_dbf && datos_dbf->Get_Lista_Campo(dc, field, values)) ||
                   TElementoGPS::Get_Lista_Campo(dc, field, values);
    }
}

void TPolilineaCoords::Nom__Elemento(DString& text) {
    text = nombre;
    if (!text.strlen()) {
        text = NomTipoPolig(tipo);
        // A nameless feature is called by its kind, and the DBF row receives that text plus a
        // space to work on.
        if (datos_dbf) datos_dbf->Nom__Elemento(text << ' ');
    }
    // Only the part before the first bar is used: "Main St|A-7" gives "Main St".
    if (const int bar = text.strchr('|'); bar >= 0) text = text.SubString(0, bar);
    TIdiomaDef::Sustituye_Id_Idioma(text);
}

DString TPolilineaCoords::LabelText() const {
    DString text = nombre;
    // Repeated because one replacement can form a new pair: "A| | |B" becomes "A| |B" and then
    // "A|B". Without this the label would contain blank lines, as the bars turn into line breaks
    // below.
    while (text.Sustituye("| |", "|")) {
    }
    text.Sustituye("|", "\r\n");
    return text;
}

void TPolilineaCoords::Hint_Elemento(THintElementoParams& p) {
    p.texto = LabelText();
    const double altitude = Altura_Defecto();
    // Altitudes within a centimetre of zero count as none, so the hint is then just the label.
    if (std::abs(altitude) <= 0.01 || !TAttrLines::IsAltitude(altitude)) return;
    if (p.texto.strlen()) p.texto << "\r\n  ";
    p.texto << AltitudeText(altitude);
}

// The result tells whether a text was added, which happens only for level lines.
bool TPolilineaCoords::Str_Hint(DString& text) {
    if (tipo == POLIL__NIVEL) text << AltitudeText(Altura_Defecto());
    return tipo == POLIL__NIVEL;
}

void TPolilineaCoords::ExtraePrefixNomSuffix(DString& prefix, DString& name, DString& suffix) const {
    name = nombre;
    if (!ext_routing) return;
    const int length = nombre.strlen();
    // Both lengths are limited to the name, so the parts can't overlap. "N Main St" with lengths 2
    // and 3 gives start 2 and end 6: "N ", "Main" and " St". Without a routing record, prefix and
    // suffix keep what the caller passed.
    const int start = std::min<int>(ext_routing->prefix_len, length);
    const int end = std::max(length - ext_routing->suffix_len, start);
    prefix = nombre.SubString(0, start);
    suffix = nombre.SubString(end);
    name = nombre.SubString(start, end);
    name.Saca_Espacios_AntesDespues();
}
