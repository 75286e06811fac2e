/*
 * Reads the template of an attribute table and answers from it what the columns mean and how they
 * are shown. The lines become relations of a feature, settings and list items of columns, and
 * special columns for colour, icon and changes. These know their columns by name alone until Linka
 * has been called for the columns of the table, so questions by field come after that. What the
 * template doesn't mention gets a default or false, and the caller's outputs stay as they were.
 */
#include "formats/dbf/TDatosPRT.h"

#include <algorithm>
#include <filesystem>

#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/folders/SafePaths.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "geo/colours/TColorIG.h"
#include "geo/math/Rounding.h"

namespace {

struct RelationRow {
    const char* name;
    TEnumCampo saved = CAMPO_None;  // the field of a feature that an export writes into its column
};

// In the order of Relation.
constexpr RelationRow kRelations[] = {
    {"oneway", CAMPO_LineDirection},
    {"layerid", CAMPO_LineLayerId},
    {"layername", CAMPO_LineLayer},
    {"name", CAMPO_LineDescription},
    {"routenum"},
    {"speed", CAMPO_RoadSpeed},
    {"toll", CAMPO_RoadToll},
    {"restrA1", CAMPO_RoadStartRestriction1},
    {"restrA2", CAMPO_RoadStartRestriction2},
    {"restrB1", CAMPO_RoadEndRestriction1},
    {"restrB2", CAMPO_RoadEndRestriction2},
    {"polyid", CAMPO_RoadId},
    {"laddrA", CAMPO_RoadLeftStartNumber},
    {"laddrB", CAMPO_RoadLeftEndNumber},
    {"raddrA", CAMPO_RoadRightStartNumber},
    {"raddrB", CAMPO_RoadRightEndNumber},
    {"roundabout", CAMPO_RoadRoundabout},
    {"no_truck", CAMPO_RoadNoTrucks},
    {"ramp", CAMPO_RoadRamp},
    {"tunnel", CAMPO_RoadTunnel},
    {"ez1"},
    {"ez2"},
    {"elevation", CAMPO_LineAltitude},
    {"height"},
    {"lareaId", CAMPO_RoadLeftAreaId},
    {"rareaId", CAMPO_RoadRightAreaId},
    {"shortname"},
    {"prefix"},
    {"suffix"},
    {"telnum"},
    {"colorF"},
    {"lpostcode", CAMPO_RoadLeftPostcode},
    {"rpostcode", CAMPO_RoadRightPostcode},
    {"ferry"},
    {"type_id"},
    {"netCategory", CAMPO_RoadNetCategory},
    {"speedLimit", CAMPO_RoadSpeedLimit},
    {"description"},
    {"url"},
    {"idTMC"},
};
// Catches a missing or surplus row, but not two rows in the wrong order: the enumerator is the
// index into this table and into relations_.
static_assert(std::size(kRelations) == size_t(Relation::Count));

DString Clean(std::string_view text) { return ToText(Trimmed(text)); }

DString Capitals(DString text) {
    text.A_Mayusculas();
    return text;
}

// "(KIND == 3)"
void ReadCondition(DString text, DString& column, DString& value) {
    // The split is at the first "=", so the value of "(KIND == 3)" is "= 3" until its own "=" is
    // dropped. "(KIND=3)" means the same. Other forms leave both outputs alone.
    DString left, right;
    if (!text.View().starts_with('(') || !text.Saca_Parententesis() ||
        !text.Separa_Por_Asignacion(left, right))
        return;
    column = Capitals(Clean(left.View()));
    value = Clean(From(right.View(), right.View().starts_with('=')));
}

}  // namespace

// ---- Reading

bool TDatosPRT::Lee_PRT(const TStringNomFitx& name) {
    TStringNomFitx found;
    TFicheroZKV file;
    if (!FindInAnyCase(name, found) || !file.Abre(found, kReadText)) return false;
    DString line;
    // The first line isn't read as a setting. Settings run from the second line to the first empty
    // one, and what follows that is ignored.
    file.get_linea(line);
    // ".." sends the search to the file of the same name one folder up, which may send it on
    // again: "/maps/spain/roads.prt" leads to "/maps/roads.prt". It ends with false at the root or
    // when the path has no folder left.
    if (line == "..") {
        const std::filesystem::path here =
            std::filesystem::path(found.c_str()).lexically_normal().parent_path();
        return here.has_relative_path() &&
               Lee_PRT((here.parent_path() / found.nom_fitx_ext().c_str()).c_str());
    }
    while (file.get_linea(line), line.strlen() > 0) ReadLine(line);
    return true;
}

bool TDatosPRT::Lee_PRT_o_Default(const TStringNomFitx& file) {
    if (Lee_PRT(file)) return true;
    TStringNomFitx fallback = file;
    fallback.Set_nom_fitx_ext(DString("default.") << file.extension());
    return Lee_PRT(fallback) || (fallback.Set_Path_Exe() && Lee_PRT(fallback));
}

void TDatosPRT::ReadLine(const DString& line) {
    DString key, value, prefix, suffix;
    // A line is "prefix.suffix = value". The prefix "*" stands for a relation, "@" for a setting
    // of the table, and another one is a column. Lines without "=" or "." are skipped.
    if (!line.Separa_Por_Asignacion(key, value) || !key.Separa_en_Dos_Por(prefix, suffix, '.')) return;
    suffix = Clean(suffix.View());
    value = Clean(value.View());
    if (prefix == "*")
        ReadRelation(suffix, value);
    else if (prefix != "@")
        ReadColumnSetting(Capitals(prefix), suffix, value);
    else if (suffix == "cache")
        cache = value.atoi() != 0;
}

void TDatosPRT::ReadRelation(const DString& name, const DString& value) {
    const std::string_view text = value.View();
    // "NAME{1=Yes}" gives the relation "NAME" and the pairs "1=Yes"; without a closing brace the
    // pairs run to the end. A brace in first place doesn't start the pairs.
    const size_t brace = text.find('{', 1);
    const std::string_view pairs = brace == text.npos ? "" : text.substr(brace + 1);
    for (size_t i = 0; i < relations_.size(); i++)
        if (name == kRelations[i].name)
            relations_[i].Init(Clean(text.substr(0, brace)), ToText(pairs.substr(0, pairs.find('}'))));
}

void TDatosPRT::ReadColumnSetting(const DString& column, const DString& setting, const DString& value) {
    // The entry is made before the reference is taken, since a vector that grows may move its
    // entries.
    if (Busca(column) < 0) entries_.emplace_back().column = column;
    TDatoAuxCampoDBF& entry = entries_[size_t(Busca(column))];
    if (setting == "visible") entry.visible = value.atoi() != 0;
    if (setting == "modificable") entry.editable = value.atoi() != 0;
    if (setting == "visibleCond") ReadCondition(value, entry.conditionColumn, entry.conditionValue);
    if (setting == "SaveDateChanged") changeDate.column = column;
    if (setting == "SaveAreaChanged") changeArea.column = column;

    // "ROAD.color.3 = FF0000" makes ROAD the colour column and adds the pair "3", "FF0000". The
    // starts end in a dot, so "colorB.3" isn't taken for "color.". If two columns give colours,
    // the last is the special one and their pairs are pooled.
    const auto addTo = [&](std::string_view start, std::vector<Pair>& pairs, Special* special) {
        if (!setting.View().starts_with(start)) return;
        if (special) special->column = column;
        if (const std::string_view key = setting.View().substr(start.size()); !key.empty())
            pairs.push_back({ToText(key), value});
    };
    addTo("item.", entry.items, nullptr);
    addTo("color.", colours_, &colour);
    addTo("colorB.", secondColours_, &secondColour);
    addTo("icon.", icons_, &icon);
}

bool TDatosPRT::Linka(const char* column, TEnumCampo field) {
    const DString name = Capitals(column);
    // Special columns that the template doesn't name are empty, and an empty name would link them.
    if (!name.strlen()) return false;
    // One column may have several tasks, so each place is searched. A column that only a relation
    // uses is linked too, yet gives false.
    for (Special* special : {&colour, &secondColour, &icon, &changeDate, &changeArea})
        if (special->column == name) special->field = field;
    for (TRelacionDbfPolyVarno& relation : relations_) {
        if (relation.column == name) relation.field = field;
        if (relation.secondColumn == name) relation.secondField = field;
    }
    for (TDatoAuxCampoDBF& entry : entries_)
        if (entry.conditionColumn == name) entry.conditionField = field;
    const int index = Busca(name);
    if (index >= 0) entries_[size_t(index)].field = field;
    return index >= 0;
}

// ---- Attributes

bool TDatosPRT::HasLinkedRelation() const {
    return std::ranges::any_of(relations_, [](const auto& relation) { return relation.field != CAMPO_None; });
}

bool TDatosPRT::GetCamposSave(TCampos& fields) const {
    const int before = fields.Numero();
    for (size_t i = 0; i < relations_.size(); i++)
        if (relations_[i].column.strlen() && kRelations[i].saved != CAMPO_None)
            fields.Anyade(kRelations[i].saved, relations_[i].column);
    return fields.Numero() > before;
}

const TDatosPRT::Pair* TDatosPRT::Find(const std::vector<Pair>& pairs, const DString& key) {
    const auto found =
        std::ranges::find_if(pairs, [&](const Pair& pair) { return pair.key.Strcmpi(key) == 0; });
    return found == pairs.end() ? nullptr : &*found;
}

bool TDatosPRT::GetColor(const DString& key, TColorIG& value, int which) const {
    const Pair* pair = Find(which == 0 ? colours_ : secondColours_, key);
    if (pair) value = uint32_t(pair->text.ahextoi());
    return pair;
}

bool TDatosPRT::GetIcon(const DString& key, DString& name) const {
    const Pair* pair = Find(icons_, key);
    if (pair) name = pair->text;
    return pair;
}

// ---- Columns

int TDatosPRT::Busca(const char* column) const {
    const auto found = std::ranges::find(entries_, Capitals(column), &TDatoAuxCampoDBF::column);
    return found == entries_.end() ? -1 : int(found - entries_.begin());
}

int TDatosPRT::Busca(TEnumCampo field) const {
    const auto found = std::ranges::find(entries_, field, &TDatoAuxCampoDBF::field);
    // Entries that aren't linked hold no field, so a search for no field would find one of them.
    return found == entries_.end() || field == CAMPO_None ? -1 : int(found - entries_.begin());
}

const TDatosPRT::TDatoAuxCampoDBF* TDatosPRT::Entry(TEnumCampo field) const {
    const int index = Busca(field);
    return index < 0 ? nullptr : &entries_[size_t(index)];
}

bool TDatosPRT::Magnitud_Campo(const char* column, TEnumTipoMagnitudes& magnitude) const {
    const int index = Busca(column);
    if (index < 0 || entries_[size_t(index)].items.empty()) return false;
    magnitude = MAG_Counter;
    return true;
}

bool TDatosPRT::Visible(TEnumCampo field, TEnumCampo& conditionField, DString& conditionValue) const {
    const TDatoAuxCampoDBF* entry = Entry(field);
    if (!entry) return true;
    conditionField = entry->conditionField;
    conditionValue = entry->conditionValue;
    return entry->visible;
}

bool TDatosPRT::Modificable(TEnumCampo field) const { return !Entry(field) || Entry(field)->editable; }

bool TDatosPRT::Es_Lista(TEnumCampo field) const { return Entry(field) && !Entry(field)->items.empty(); }

bool TDatosPRT::Get_Lista_Campo(IDCcoord*, TEnumCampo field, VectorP<TValCampo>& choices) const {
    const TDatoAuxCampoDBF* entry = Entry(field);
    if (!entry) return false;
    // The position is the value of the choice, and SubsValorPorId turns it back into the
    // identifier. A single choice gives false, though it has been added.
    for (int position = 0; const Pair& item : entry->items)
        choices.Anyade(std::make_unique<TValCampo>(position++, item.text, nullptr).release());
    return choices.Numero() > 1;
}

bool TDatosPRT::Resuelve_Str_Campo(TEnumCampo field, TValCampo& value) const {
    if (!Es_Lista(field)) return false;
    const std::vector<Pair>& items = Entry(field)->items;
    // With the items 10 "Paved" and 20 "Gravel", a stored "20" gives position 1 and "Gravel". If
    // no identifier matches, the number that came in `valor` serves as the position. Of equal
    // identifiers the last wins.
    for (size_t position = 0; position < items.size(); position++)
        if (items[position].key.Strcmpi(value.texto) == 0) value.valor = double(position);
    // A negative position becomes a huge unsigned one, so one comparison refuses both ends.
    const size_t position = size_t(TruncInt(value.valor));
    if (position < items.size()) value.texto = items[position].text;
    return position < items.size();
}

void TDatosPRT::SubsValorPorId(TEnumCampo field, int position, DString& text) const {
    const TDatoAuxCampoDBF* entry = Entry(field);
    // Out of range, `text` keeps what the caller put there.
    if (entry && size_t(position) < entry->items.size()) text = entry->items[size_t(position)].key;
}
