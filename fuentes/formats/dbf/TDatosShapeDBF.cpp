/*
 * Reads and writes one row of an attribute table for a map feature. A field is looked up as a
 * column through the parser; Cell and SetCell then carry its text, dropping filler on the way out
 * and converting dates on the way in. The template, if there is one, adds lists, relations and the
 * columns that record changes. A detached row carries its values in a list, and Asigna puts them
 * into a row that has a table.
 */
#include "formats/dbf/TDatosShapeDBF.h"

#include "base/DecimalMark.h"
#include "base/ErrorTexts.h"
#include "base/TLectorFormulas.h"
#include "base/TTemps.h"
#include "elements/fields/FieldCatalogue.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "formats/dbf/TDatosPRT.h"
#include "formats/dbf/TParserDBF.h"
#include "formats/dbf/TShapesDBFParser.h"
#include "geo/colours/TColorIG.h"
#include "geo/math/Rounding.h"

namespace {

const TDatosPRT* PatternOf(const TDatosShapeDBF& view) {
    return view.parser ? view.parser->pattern.get() : nullptr;
}

}  // namespace

// ---- Cells

int TDatosShapeDBF::Busca(TEnumCampo field) const { return parser ? parser->Busca_Campo(field) : -1; }

bool TDatosShapeDBF::HoldsName() const { return parser && Busca(parser->NameField()) >= 0; }

bool TDatosShapeDBF::SetName(const DString& name) { return parser && SetCell(parser->NameField(), name); }

bool TDatosShapeDBF::CanHoldName(const DString& name, DString& error) const {
    return !HoldsName() || CanHold(parser->NameField(), name, error);
}

void TDatosShapeDBF::SetFirstName(const DString& name) {
    if (!parser || !parser->table) return;
    DString present;
    // A name that is there is not replaced. If the parser's name field has no column or can't be
    // written, a text column called "NAME" is tried, again just when its cell is empty.
    if ((Cell(parser->NameField(), present) && present.strlen()) || SetName(name)) return;
    TParserDBF& table = *parser->table;
    const int column = table.GetNumCampo("NAME");
    if (column < 0 || table.columns[column].type != TCampoDBF::kText) return;
    table.GetValorCampo(record, column, present);
    if (!present.strlen()) table.MakeRoomFor(column, name) && table.SetValorCampo(record, column, name);
}

// For fields that have a column: Busca gives -1 for others, and the index isn't checked. Callers
// use Busca or Cell first.
static char TypeOf(const TDatosShapeDBF& row, TEnumCampo field) {
    return row.parser->table->columns[row.Busca(field)].type;
}

static bool HoldsNumbers(const TDatosShapeDBF& row, TEnumCampo field) {
    return TypeOf(row, field) == TCampoDBF::kNumber;
}

// Other programs fill a cell without a value so, except in columns of texts.
static bool IsFilling(std::string_view cell, char type) {
    // "00000000" as a date or "****" as a number is no value, while the number "0" is one. An
    // empty cell counts as filling too, which changes nothing.
    const char filling = type == TCampoDBF::kDate ? '0' : type == TCampoDBF::kLogical ? '?' : '*';
    return type != TCampoDBF::kText && cell.find_first_not_of(filling) == cell.npos;
}

// "20240203", as a column of dates holds it.
static bool ReadStoredDate(const DString& cell, TTemps& date) {
    constexpr int kYearEnd = 4, kMonthEnd = 6, kEnd = 8;
    // The digits are checked as well as the length, because "2024-2-3" also has eight characters
    // and would be cut in the wrong places. "20240203" is cut into 2024, 02 and 03.
    if (cell.strlen() != kEnd || cell.View().find_first_not_of("0123456789") != std::string_view::npos)
        return false;
    return date.Lee_Fecha_aaaa_mm_dd(DString() << cell.SubString(0, kYearEnd) << "-"
                                               << cell.SubString(kYearEnd, kMonthEnd) << "-"
                                               << cell.SubString(kMonthEnd));
}

// Many programs write "18081.000000000000000".
static void LoseLastZeros(DString& number) {
    const std::string_view text = number.View();
    // The zeros of "100" count, and in "1.5e10" the last zero belongs to the exponent.
    if (text.find('.') == text.npos || text.find_first_of("eE") != text.npos) return;
    const size_t last = text.find_last_not_of('0');
    // "18081.000" loses its point as well and becomes "18081"; "2.50" becomes "2.5".
    number = number.SubString(0, int(text[last] == '.' ? last : last + 1));
}

// Numbers and dates as people read them.
static DString ForTheEye(DString cell, char type) {
    if (type == TCampoDBF::kNumber) {
        LoseLastZeros(cell);
        return WithDecimalMark(cell);
    }
    if (TTemps date; type == TCampoDBF::kDate && ReadStoredDate(cell, date)) date.A_str_dd_mm_aaaa(cell);
    return cell;
}

bool TDatosShapeDBF::Cell(TEnumCampo field, DString& text) const {
    const int column = Busca(field);
    if (column < 0) return false;
    parser->table->GetValorCampo(record, column, text);
    // The result tells that the column exists, not that the cell has a value: filler gives true
    // and an empty text.
    if (IsFilling(text.View(), parser->table->columns[column].type)) text = "";
    return true;
}

bool TDatosShapeDBF::SetCell(TEnumCampo field, const CDString& text) {
    const int column = Busca(field);
    if (column < 0) return false;
    TParserDBF& table = *parser->table;
    DString stored = text;
    // A date in the stored form is left alone, and another that can be read is turned into that
    // form. A text that is neither goes to the table unchanged.
    if (TTemps date; table.columns[column].type == TCampoDBF::kDate && !ReadStoredDate(stored, date) &&
                     date.Lee_Fecha_X(stored))
        date.A_Str_aaaammdd(stored);
    return table.MakeRoomFor(column, stored) && table.SetValorCampo(record, column, stored);
}

bool TDatosShapeDBF::CanHold(TEnumCampo field, const CDString& text, DString& error) const {
    // Needs a parser with a table, so callers look for the column first. Letters are checked
    // before the length, and each has its own message.
    if (!parser->table->HasLettersOf(text))
        // "The table of this map has an old encoding..."
        return Fail(error, PtrIdiomaDef->DudazUZI[20243]);
    return parser->table->CanHold(Busca(field), text) ||
           // "This is too long. The table of a shapefile..."
           Fail(error, PtrIdiomaDef->DudazUZI[20237]);
}

// The cell, or the text of the list's item that it names.
bool TDatosShapeDBF::Shown(TEnumCampo field, DString& text) const {
    if (!Cell(field, text)) return false;
    if (const TDatosPRT* pattern = PatternOf(*this); pattern && pattern->Es_Lista(field)) {
        // The cell's number goes along as the position to use if its text is no item's identifier.
        // If that fails too, the cell's text stays.
        TValCampo value(text.atoi(), text, nullptr);
        if (pattern->Resuelve_Str_Campo(field, value)) text = value.texto;
    }
    return true;
}

void TDatosShapeDBF::NoteChangeDate() {
    const TDatosPRT* pattern = PatternOf(*this);
    if (!pattern || pattern->HayCampoFechaModif() == kNoField) return;
    TTempsUTC today;
    DString date;
    today.Set_Ahora();
    // Written with SetCell, because Modifica_Campo_Global2 calls this method and the two would
    // call each other without end. The day is that of UTC.
    today.A_Str_aaaa_mm_dd(date);
    SetCell(pattern->HayCampoFechaModif(), date);
}

void TDatosShapeDBF::Elem_Modificado(double area) {
    constexpr double kSquareMetresPerHectare = 10000;
    NoteChangeDate();
    // Square metres are stored as hectares with three decimals: 25000 gives "2.500".
    if (const TDatosPRT* pattern = PatternOf(*this))
        SetCell(pattern->changeArea.field,
                ToText(RecordText().Fixed(area / kSquareMetresPerHectare, 3).View()));
}

void TDatosShapeDBF::Asigna(TDatosShapeDBF& other) {
    TCampos shown;
    other.Obten_Campos_Props(shown);
    // Just the columns that `other` shows are copied, so hidden ones keep their values here. Where
    // this table has no such column, SetCell gives false and the value is skipped.
    for (const TDatosCampo& field : shown)
        if (DString text; other.Cell(field.campo, text)) SetCell(field.campo, text);
    for (const auto& [field, text] : other.detached_) SetCell(field, text);
    NoteChangeDate();
}

std::unique_ptr<TDatosShapeDBF> TDatosShapeDBF::Detached(TElementoGPS* feature) const {
    auto row = std::make_unique<TDatosShapeDBF>(feature);
    row->detached_ = detached_;
    // Hidden columns and empty cells are copied too, since Cell is true for each column that
    // exists. The row gets texts of its own, not links to the table.
    for (int i = 0; parser && i < parser->fields.Numero(); i++)
        if (DString text; Cell(parser->fields[i].campo, text))
            row->detached_.emplace_back(parser->fields[i].campo, text);
    return row;
}

DString TDatosShapeDBF::WithoutColumnIn(const TShapesDBFParser* table, const DString& name) const {
    DString missing, column;
    for (const auto& [field, text] : detached_) {
        // A value is lost if the table has no column for it and the name doesn't contain it, or if
        // the table's encoding lacks its letters. Without a table, "gravel" is missing beside the
        // name "Old road", but not beside "Old gravel road".
        const bool hasLetters = !table || !table->table || table->table->HasLettersOf(text);
        const bool hasPlace = (table && table->Busca_Campo(field) >= 0) || name.strstr(text) >= 0;
        if (!text.strlen() || (hasPlace && hasLetters)) continue;
        Nombre_Campo(field, column);
        missing.AddCommaSical(", ");
        missing << column << " " << text;
    }
    return missing;
}

double TDatosShapeDBF::EvalQuery(TLectorFormulas& formula) {
    DString text;
    for (TLectorFormulas::Var& variable : formula.Vars) {
        if (!parser || !parser->table || !parser->table->columns.Existe(variable.columna)) continue;
        parser->table->GetValorCampo(record, variable.columna, text);
        variable.valor = text.atof();
    }
    return formula.Lee_Escalar_Vars();
}

// ---- For importers

long long TDatosShapeDBF::Extrae_Campo_Int64(TEnumCampo field, bool required) {
    DString text;
    // A missing column throws if it is required, and what is thrown is a `const char*`. An empty
    // cell doesn't throw.
    if (!Shown(field, text) && required) throw "Error Obteniento Int64";
    return text.atoi64();
}

DString TDatosShapeDBF::Extrae_Campo_DString(TEnumCampo field, bool required) {
    DString text;
    if (!Shown(field, text) && required) throw "Error Obteniento String";
    return text;
}

bool TDatosShapeDBF::Extrae_Campo_Bool_Y(TEnumCampo field, bool required) {
    // An empty or unknown answer is false here but true in Extrae_Campo_Bool_N. Both look at the
    // first letter alone, and it must be a capital.
    return Extrae_Campo_DString(field, required).View().starts_with('Y');
}

bool TDatosShapeDBF::Extrae_Campo_Bool_N(TEnumCampo field, bool required) {
    return !Extrae_Campo_DString(field, required).View().starts_with('N');
}

DString TDatosShapeDBF::Extrae_OrderPath(const TEnumCampo* fields, int first, int last) {
    DString path;
    // Both ends are included. A missing column leaves an empty part with its separator, so the
    // parts after it keep their level in the path.
    for (int i = first; i <= last; i++)
        path << (i > first ? "\\" : "") << Extrae_Campo_DString(fields[i], false);
    return path;
}

// ---- By the template

bool TDatosShapeDBF::GetStringDatosAux(Relation which, DString& text) const {
    const TDatosPRT* pattern = PatternOf(*this);
    if (!pattern) return false;
    const TRelacionDbfPolyVarno& relation = (*pattern)[which];
    // A template can give a fixed value in place of a column: with "#50" and no linked field, the
    // relation is "50" for each row.
    const bool constant = relation.field == kNoField;
    if (constant && !relation.column.View().starts_with('#')) return false;
    DString first = constant ? relation.column : DString(), second;
    constant ? first.Elimina_Caracter_Todos('#') : void(Cell(relation.field, first));
    // The second column follows the first without a space: "12" and "B" give "12B". A fixed value
    // on its own isn't translated; text from cells is, and if that fails the caller's `text` stays
    // as it was.
    const bool joined = relation.secondField != kNoField && Cell(relation.secondField, second);
    first << second;
    if ((joined || !constant) && !relation.TranslateData(first)) return false;
    text = std::move(first);
    return true;
}

template <class T>
bool TDatosShapeDBF::Number(Relation relation, T& value) const {
    DString text;
    if (!GetStringDatosAux(relation, text)) return false;
    value = std::is_floating_point_v<T> ? T(text.atof()) : T(text.atoi());
    return true;
}

bool TDatosShapeDBF::GetName(DString& name, DString& prefix, DString& suffix, DString& shortName,
                             DString& routeNumber) const {
    GetStringDatosAux(Relation::Prefix, prefix);
    GetStringDatosAux(Relation::Suffix, suffix);
    const bool named = GetStringDatosAux(Relation::Name, name),
               numbered = GetStringDatosAux(Relation::RouteNumber, routeNumber);
    // The short name is asked for first, since `||` would skip it after a success. A prefix or
    // suffix alone doesn't count as a name.
    return GetStringDatosAux(Relation::ShortName, shortName) || named || numbered;
}

bool TDatosShapeDBF::GetLayer(int& layer, int&) const {
    return Number(Relation::TypeId, layer) || Number(Relation::LayerId, layer);
}
bool TDatosShapeDBF::GetLayerName(DString& text) const {
    return GetStringDatosAux(Relation::LayerName, text);
}
bool TDatosShapeDBF::GetOneWay(int& value) const { return Number(Relation::OneWay, value); }
bool TDatosShapeDBF::GetNetworkCategory(short& value) const { return Number(Relation::NetCategory, value); }
bool TDatosShapeDBF::GetPolyId(int& value) const { return Number(Relation::PolyId, value); }
bool TDatosShapeDBF::GetRoutingSpeed(int& value) const { return Number(Relation::Speed, value); }
bool TDatosShapeDBF::GetSpeedLimit(int& value) const { return Number(Relation::SpeedLimit, value); }
bool TDatosShapeDBF::GetTelNum(DString& text) const { return GetStringDatosAux(Relation::Telephone, text); }
bool TDatosShapeDBF::GetDescription(DString& text) const {
    return GetStringDatosAux(Relation::Description, text);
}
bool TDatosShapeDBF::GetUrl(DString& text) const { return GetStringDatosAux(Relation::Url, text); }
bool TDatosShapeDBF::GetIdTMC(DString& text) const { return GetStringDatosAux(Relation::Tmc, text); }

// Each is 0 unless it is read. True: one was.
template <class T>
bool TDatosShapeDBF::Numbers(std::initializer_list<std::pair<Relation, T*>> wanted) const {
    bool any = false;
    for (const auto& [relation, value] : wanted) {
        *value = 0;
        // With `|=` the later values are still read after a first success, which `||` would
        // prevent.
        any |= Number(relation, *value);
    }
    return any;
}

bool TDatosShapeDBF::GetRestrictions(std::span<int, 4> restrictions) const {
    return Numbers<int>({{Relation::RestrictionA1, &restrictions[0]},
                         {Relation::RestrictionA2, &restrictions[1]},
                         {Relation::RestrictionB1, &restrictions[2]},
                         {Relation::RestrictionB2, &restrictions[3]}});
}

bool TDatosShapeDBF::GetGeocodeNumbers(short& leftA, short& leftB, short& rightA, short& rightB,
                                       short& leftArea, short& rightArea, DString& leftPostcode,
                                       DString& rightPostcode) const {
    // Read ahead of the return, where `||` would skip them once a number is found.
    GetStringDatosAux(Relation::LeftPostcode, leftPostcode);
    GetStringDatosAux(Relation::RightPostcode, rightPostcode);
    return Numbers<short>({{Relation::LeftNumberA, &leftA},
                           {Relation::LeftNumberB, &leftB},
                           {Relation::RightNumberA, &rightA},
                           {Relation::RightNumberB, &rightB},
                           {Relation::LeftArea, &leftArea},
                           {Relation::RightArea, &rightArea}}) ||
           leftPostcode.strlen() || rightPostcode.strlen();
}

bool TDatosShapeDBF::GetRoutingBits(bool& roundabout, bool& ramp, bool& noTruck, bool& tunnel,
                                    bool& toll) const {
    return Numbers<bool>({{Relation::Roundabout, &roundabout},
                          {Relation::Ramp, &ramp},
                          {Relation::NoTruck, &noTruck},
                          {Relation::Tunnel, &tunnel},
                          {Relation::Toll, &toll}});
}

bool TDatosShapeDBF::GetElevation(float& elevation, float& top) const {
    float height = 0;
    const bool hasBase = Number(Relation::Elevation, elevation), hasHeight = Number(Relation::Height, height);
    // A base of 100 and a height of 12 give a top of 112; the height alone counts from 0 and gives
    // 12. Without a height the top is -1, and without both `elevation` isn't touched.
    if (hasHeight && !hasBase) elevation = 0;
    top = hasHeight ? elevation + height : -1;
    return hasBase || hasHeight;
}

bool TDatosShapeDBF::GetColor(TColorIG& colour, int which) const {
    DString text;
    if (GetStringDatosAux(Relation::Colour, text)) {
        const bool rgb = text.View().starts_with('#');
        colour = uint32_t(rgb ? text.SubString(1).ahextoi() : text.atoi());
        // "#FF0000" has red in its highest byte, so red and blue are swapped. A decimal number is
        // taken as it is.
        if (rgb) colour.Invierte_Rojo_Azul();
        return true;
    }
    const TDatosPRT* pattern = PatternOf(*this);
    return pattern && Cell((which == 0 ? pattern->colour : pattern->secondColour).field, text) &&
           pattern->GetColor(text, colour, which);
}

bool TDatosShapeDBF::GetIconS(DString& icon) const {
    const TDatosPRT* pattern = PatternOf(*this);
    DString key;
    return pattern && Cell(pattern->icon.field, key) && pattern->GetIcon(key, icon);
}

// ---- As an element

void TDatosShapeDBF::Nom__Elemento(DString& text) {
    if (!parser) return;
    DString cell, name;
    for (const TDatosCampo& field : parser->fields) {
        // The first column with a value names the element, and is appended to `text` as in
        // "SURFACE:gravel".
        if (!Cell(field.campo, cell) || !cell.strlen()) continue;
        Nombre_Campo(field.campo, name);
        text << name << ":" << ForTheEye(cell, TypeOf(*this, field.campo));
        return;
    }
}

void TDatosShapeDBF::Vacia() {
    TElementoGPS::Vacia();
    if (!parser) return;
    for (const TDatosCampo& field : parser->fields) {
        TValCampo empty;
        DString ignored;
        Modifica_Campo_Global2(field.campo, empty, ignored);
    }
}

bool TDatosShapeDBF::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    if (!Cell(field, value.texto)) return false;
    // Taken before the text gets the reader's decimal mark. For a list it is the position to fall
    // back on, until Resuelve_Str_Campo finds the identifier.
    value.valor = value.texto.atof();
    if (const TDatosPRT* pattern = PatternOf(*this); pattern && pattern->Resuelve_Str_Campo(field, value))
        return true;
    const char type = TypeOf(*this, field);
    if (type == TCampoDBF::kDate) {
        TTemps date;
        // The value of a date is in seconds since 1970, or 0 if the cell is empty or can't be
        // read.
        value.valor = ReadStoredDate(value.texto, date) ? date.Segs1970() : 0;
    }
    // International text keeps the decimal point and the stored form of dates; numbers lose just
    // their last zeros.
    if (!p.internacional)
        value.texto = ForTheEye(value.texto, type);
    else if (type == TCampoDBF::kNumber)
        LoseLastZeros(value.texto);
    return true;
}

void TDatosShapeDBF::Obten_Campos_Props(TCampos& fields) {
    if (!parser) return;
    const TDatosPRT* pattern = PatternOf(*this);
    for (const TDatosCampo& field : parser->fields) {
        TEnumCampo condition = kNoField;
        DString wanted, cell;
        if (pattern && !pattern->Visible(field.campo, condition, wanted)) continue;
        // A conditional field is shown when the other column's cell equals the wanted text in any
        // case. The cell is compared as stored, so for a list that is the identifier. If there is
        // no such column, the field is shown.
        if (!Cell(condition, cell) || cell.Strcmpi(wanted) == 0) fields.Anyade(field.campo);
    }
}

bool TDatosShapeDBF::Campo_Global_Editable(TEnumCampo field) const {
    const TDatosPRT* pattern = PatternOf(*this);
    return !pattern || pattern->Modificable(field);
}

bool TDatosShapeDBF::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) {
    if (Busca(field) < 0) return false;
    DString text = value.texto;
    if (const TDatosPRT* pattern = PatternOf(*this); pattern && pattern->Es_Lista(field)) {
        // A choice comes as its position, and the small addition makes up for rounding: 1.9995
        // becomes 2.0005 and is cut to 2, not to 1.
        const int position = TruncInt(value.valor + 0.001);
        // `text` becomes the position before the call, and stays so if the list has no such item.
        pattern->SubsValorPorId(field, position, text = position);
    } else if (HoldsNumbers(*this, field)) {
        text.Sustituye(',', '.');
    }
    if (!CanHold(field, text, error)) return false;
    // Letters and length have passed by now, so a failure is reported as a table that can only be
    // read.
    if (!SetCell(field, text)) {
        // "... only be read"
        error.Dsprintf(PtrIdiomaDef->Vuelos[20504], parser->table->Name().nom_fitx_ext().c_str());
        return false;
    }
    NoteChangeDate();
    return true;
}

bool TDatosShapeDBF::Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& choices) {
    const TDatosPRT* pattern = PatternOf(*this);
    return pattern && pattern->Get_Lista_Campo(dc, field, choices);
}
