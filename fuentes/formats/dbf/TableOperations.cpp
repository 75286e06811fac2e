// What is done with whole tables: sorting, searching, joining, and the conversions of vendors' tables.
#include <algorithm>
#include <map>
#include <numeric>
#include <ranges>
#include <unordered_map>

#include "base/TMonitorProc.h"
#include "files/Warning_VarnoGPS.h"
#include "files/translations/TDiccionarioZKV.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "formats/dbf/TParserDBF.h"
#include "geo/math/Rounding.h"

namespace {

long long KeyOf(const CDString& text, bool asReal) {
    return asReal ? TruncInt64(text.atof()) : text.atoi64();
}

DString Cell(TParserDBF& table, int record, int column) {
    DString value;
    table.GetValorCampo(record, column, value);
    return value;
}

void Show(TMonitorProc* monitor, const DString& stage) {
    if (monitor) monitor->Process = stage;
}

struct NeededColumn {
    int index;
    const char* name;
};

// An index below 0 is a column that was not found. When all are present the errors stay untouched;
// otherwise the message goes through the whole list, so that it names each missing column and not
// just the first.
bool HasColumns(std::initializer_list<NeededColumn> needed, DString& errors) {
    if (std::ranges::none_of(needed, [](const NeededColumn& column) { return column.index < 0; }))
        return true;
    errors << "Bad conversion values ";
    for (const NeededColumn& column : needed)
        errors << (column.index < 0 ? DString(column.name) << " not found " : DString(" "));
    return false;
}

// A table can open and still not be writable, so this is asked again after Abre. The caller then
// gets false, with a text, before it has changed anything.
bool OpenToChange(TParserDBF& table, const TStringNomFitx& name, DString& errors) {
    if (!table.Abre(name, errors, true)) return false;
    if (!table.Writable()) TFicheroZKV::ComposeStringError(errors, kWriteText, name);
    return table.Writable();
}

// The key joins column and value: column KIND with value 3 looks up "KIND_3". An empty translation
// counts as no entry and leaves the value alone, so emptying a cell takes the word "Blank".
void Translate(DString& value, const DString& column, const TDiccionarioZKV& dictionary) {
    const DString translation = dictionary[DString(column) << "_" << value];
    if (translation.strlen()) value = translation == "Blank" ? DString() : translation;
}

// Nothing is put between this path and the file name that callers append, so the path must bring
// its own separator at the end.
DString WithFolder(DString path, const TStringNomFitx& ruleFile) {
    path.Sustituye("%THIS%", ruleFile.npath());
    return path;
}

// One distinct value of the splitting column: the number given to it and how many records have it.
// A std::map does not move its nodes, so pointers to a group stay valid while others are added.
struct SplitDataContainer {
    DString number;
    int records = 0;
};
using Groups = std::map<std::string, SplitDataContainer>;

// The groups, also as layers of a map and as a relation of its template.
bool ListGroups(const Groups& groups, TStringNomFitx name, DString& errors) {
    constexpr int kFirstLayer = 9217;
    constexpr const char* kStyle =
        ",2147483647,2147483647,1,0.0000,-1.0000,-1,1,0.0000,0.0000,apoyos,0,0,0.0000,624,0,15,1,"
        "FFFFFFFFFFFFFFFF,0,0.0000,2147483647,2147483647";
    RecordText counts, layers, relation;
    // The index rises in the last statement only, so a group's layer and its relation share a
    // number: if the first group has number 12, "Layer0=9217," goes with "12=9217,", and the next
    // group gets 9218.
    for (int index = 0; const auto& [key, group] : groups) {
        counts << group.number.View() << "   " << key << "    " << group.records << kLineEnd;
        layers << "Layer" << index << '=' << kFirstLayer + index << ',' << key << kStyle << kLineEnd;
        relation << group.number.View() << '=' << kFirstLayer + index++ << ',';
    }
    name.Set_nom_fitx_ext("splitter.txt");
    counts << layers.View() << relation.View() << kLineEnd;
    return SaveFile(name, kWriteText, errors, [&](TFicheroZKV& file) { return counts.WriteTo(file); });
}

}  // namespace

// ---- Order

long long TParserDBF::Key(int record, int column, bool asReal) {
    return KeyOf(Cell(*this, record, column), asReal);
}

// Reorders the image of the records in memory, so without the cache it does nothing. The file is
// not rewritten here; fileOrder_ tells which of its records each position now shows.
void TParserDBF::Sort2(std::span<const int> keys, TMonitorProc* monitor, bool asReal) {
    if (!cached_ || keys.empty()) return;
    struct TElemIndexSort {
        long long key;  // the first one
        int record;
    };
    const size_t further = keys.size() - 1;
    std::vector<TElemIndexSort> order;
    // One flat list with `further` keys for each record: with three sort columns, record 5 has its
    // second and third key at 10 and 11.
    std::vector<long long> furtherKeys;
    order.reserve(size_t(count_));
    StepCounter progress(monitor, count_);
    for (int record = 0; record < count_; record++) {
        order.push_back({Key(record, keys[0], asReal), record});
        for (const int column : keys.subspan(1)) furtherKeys.push_back(Key(record, column, asReal));
        // The table has not been touched yet, so a sort that is stopped leaves the old order
        // whole.
        if (!progress.Step()) return;
    }
    const auto keysOf = [&](int record) {
        return std::span(furtherKeys).subspan(size_t(record) * further, further);
    };
    // Stable, so records that are equal in all keys stay in the order they had.
    std::ranges::stable_sort(order, [&](const TElemIndexSort& a, const TElemIndexSort& b) {
        return a.key != b.key ? a.key < b.key
                              : std::ranges::lexicographical_compare(keysOf(a.record), keysOf(b.record));
    });

    std::vector<char> image;
    std::vector<int> fileOrder;
    image.reserve(image_.size());
    for (const TElemIndexSort& entry : order) {
        image.insert(image.end(), InImage(entry.record), InImage(entry.record + 1));
        // Sorting a sorted table must still lead back to the file: if fileOrder_ is 2, 0, 1 and
        // record 1 now comes first, its entry is 0. Records past the end of that list stand for
        // themselves.
        fileOrder.push_back(size_t(entry.record) < fileOrder_.size() ? fileOrder_[size_t(entry.record)]
                                                                     : entry.record);
    }
    image_ = std::move(image);
    fileOrder_ = std::move(fileOrder);
    // Only the first column is remembered, with the way its keys were read: a later bisection has
    // to build its keys alike, or the order would not fit them.
    sortedColumn_ = keys[0];
    sortedAsReal_ = asReal;
}

// Bisects by key, then narrows the run by text. Both ends are matches, but records between them
// may differ: with 2.1, 2.7, 2.1 sorted as reals, a search for 2.1 gives 0 and 2. Both are -1 if
// nothing matches or the table is not sorted.
void TParserDBF::SeleccionaRegistrosOrdenados(const CDString& value, int& first, int& last) {
    first = last = -1;
    if (sortedColumn_ < 0) return;
    const auto run =
        std::ranges::equal_range(std::views::iota(0, count_), KeyOf(value, sortedAsReal_), {},
                                 [&](int record) { return Key(record, sortedColumn_, sortedAsReal_); });
    for (const int record : run) {
        if (Cell(*this, record, sortedColumn_) != value) continue;
        if (first < 0) first = record;
        last = record;
    }
}

// ---- Joining

void TParserDBF::VinculaHeaders(TParserDBF& other) {
    // Links of an earlier pairing must go first, on both sides. Then name and type have to match,
    // and of several matches the last one stays. Columns left at -1 are passed over when records
    // are copied.
    for (TCampoDBF& column : columns) column.link = -1;
    for (TCampoDBF& column : other.columns) column.link = -1;
    for (int mine = 0; mine < columns.Numero(); mine++)
        for (int theirs = 0; theirs < other.columns.Numero(); theirs++)
            if (columns[mine].name == other.columns[theirs].name &&
                columns[mine].type == other.columns[theirs].type)
                columns[mine].link = theirs, other.columns[theirs].link = mine;
}

// Needs VinculaHeaders with the same two tables before it, as the link of the other's column is
// the column to fill here. It ends at the first cell that is refused, and the appended record
// stays.
bool TParserDBF::CopiaRegistroVinculado(TParserDBF& other, int record) {
    const int added = Crea_Nuevo_Registro();
    for (int column = 0; added >= 0 && column < other.columns.Numero(); column++)
        if (const int link = other.columns[column].link;
            link >= 0 && !SetValorCampo(added, link, Cell(other, record, column)))
            return false;
    return added >= 0;
}

// ---- Conversions

bool TParserDBF::MueveCampo(int record, TParserDBF& source, const VectorS<DString>& rules, DString& errors,
                            const TDiccionarioZKV& dictionary) {
    const auto refuse = [&](const char* reason, const DString& detail) {
        errors << "Invalid conversion format, " << reason << ": " << detail;
        return false;
    };
    // The record is appended before the rules are checked, so a refused rule leaves it partly
    // filled. FileConverter gives up the whole conversion then.
    const int added = Crea_Nuevo_Registro();
    // Rule n fills column n. "NAME|3|TITLE" as the first rule wants column 0 here to be TITLE and
    // takes the source's column 2, which must be NAME. Both names are compared so that a changed
    // table layout is refused instead of mixing up columns.
    for (int column = 0; column < rules.Numero(); column++) {
        const TPalabrasStr words(rules[column], "|");
        if (words.Numero != 3) return refuse("size", rules[column]);
        const DString target = columns.Existe(column) ? columns[column].name : DString();
        if (target != words[2]) return refuse("bad name", DString(target) << ":" << words[2]);

        DString value = words[0];
        // Positions count from 1. Without one the first word is itself the value, the same for
        // each record, except for "AutoNum", which counts on from autoID_: at 7 the cell gets 8.
        if (const int from = ParseInt(words[1]); from > 0) {
            if (!source.columns.Existe(from - 1))
                return refuse("invalid pos", DString() << from - 1 << ":" << value);
            const DString& name = source.columns[from - 1].name;
            if (name != value) return refuse("name", DString(name) << ":" << value);
            value = Cell(source, record, from - 1);
            Translate(value, name, dictionary);
            // The second lookup sees the result of the first, so a value can be translated by its
            // old column and then again by its new one.
            Translate(value, target, dictionary);
        } else if (value == "AutoNum") {
            value = ++autoID_;
        }
        SetValorCampo(added, column, value);
    }
    return added >= 0;
}

bool TParserDBF::FileConverter(const TStringNomFitx& sourceName, const TStringNomFitx& targetName,
                               const TStringNomFitx& sampleName, const VectorS<DString>& rules,
                               TMonitorProc* monitor, DString& errors, const TDiccionarioZKV& dictionary) {
    TParserDBF sample, source, target;
    if (!sample.Abre(sampleName, errors, false) || !source.Abre(sourceName, errors, false)) return false;
    // Only the header of the sample is wanted, none of its records. CreaCopiandoHeader takes it
    // from the object after the file is closed.
    sample.Cierra();
    if (!target.CreaCopiandoHeader(targetName, sample, errors)) return false;
    StepCounter progress(monitor, source.Numero());
    for (int record = 0; record < source.Numero(); record++)
        if (!target.MueveCampo(record, source, rules, errors, dictionary) || !progress.Step()) return false;
    return target.Cierra(&errors);
}

// "Files" lists the tables by commas; each needs an "OutName_" entry and a "MatchHead_" entry,
// whose rules are parted by '#'. The same settings also serve as the dictionary of translations.
// It stops at the first table that fails, and those done before it stay.
bool TParserDBF::FormatConversion(const TStringNomFitx& ruleFile, TMonitorProc* monitor, DString& errors) {
    TDiccionarioZKV settings;
    if (!settings.LeeFitx(ruleFile, errors)) return false;
    VectorS<DString> names;
    settings["Files"].Separa_En_Palabras(",", names);
    for (const DString& name : names) {
        const DString outName = settings[DString("OutName_") << name];
        VectorS<DString> rules;
        settings[DString("MatchHead_") << name].Separa_En_Palabras("#", rules);
        if (rules.Numero() == 0 || !outName.strlen()) {
            errors << "bad file conversion";
            return false;
        }
        const TStringNomFitx source = WithFolder(settings["PathIn"], ruleFile) << name << ".dbf";
        const TStringNomFitx target = WithFolder(settings["PathDest"], ruleFile) << outName << ".dbf";
        const TStringNomFitx sample = settings["PathSample"] << outName << ".dbf";
        Show(monitor, DString("Convirtiendo ") << source.nom_fitx_ext() << " en " << target.nom_fitx_ext());
        if (!FileConverter(source, target, sample, rules, monitor, errors, settings)) return false;
    }
    return true;
}

// Two passes: the alternate table is read into a map from id to value, then each record whose id
// is in the map gets that value. Records without a match keep theirs.
bool TParserDBF::ReplaceValue(const TReplaceValueData& data, DString& errors, TMonitorProc* monitor) {
    constexpr int kWarningUpdates = 17001, kError = 1;
    TParserDBF table, alternate;
    if (!OpenToChange(table, data.table, errors) || !alternate.Abre(data.alternateTable, errors, false))
        return false;
    const int changed = table.GetNumCampo(data.fieldToChange), id = table.GetNumCampo(data.fieldId);
    const int given = alternate.GetNumCampo(data.fieldUsedToChanged),
              givenId = alternate.GetNumCampo(data.replaceFieldId);
    const int condition = data.condition.strlen() ? alternate.GetNumCampo(data.replaceFieldCondition) : -1;
    if (!HasColumns({{changed, "fieldToChangeNum"},
                     {id, "fieldIdNum"},
                     {givenId, "replaceFieldIdNum"},
                     {given, "fieldUsedToChangedNum"}},
                    errors))
        return false;

    Show(monitor, DString("Reading alternate data") << data.table);
    std::unordered_map<long long, DString> values;
    StepCounter reading(monitor, alternate.Numero());
    for (int record = 0; record < alternate.Numero(); record++) {
        if (condition < 0 || Cell(alternate, record, condition).Strcmpi(data.condition) == 0)
            values.emplace(alternate.Key(record, givenId, false), Cell(alternate, record, given));
        if (!reading.Step()) return false;
    }

    Show(monitor, DString("Updating ") << data.table);
    int updates = 0;
    const auto report = [&](int read) {
        return DString("Updates ") << updates << " from " << read << " readed";
    };
    StepCounter updating(monitor, table.Numero());
    for (int record = 0; record < table.Numero(); record++) {
        if (const auto found = values.find(table.Key(record, id, false)); found != values.end())
            updates += table.SetValorCampo(record, changed, found->second);
        if (monitor && record % 1024 == 0) monitor->Detail = report(record + 1);
        if (!updating.Step()) return false;
    }
    if (monitor) monitor->Process = monitor->Detail = "";
    Warning_VarnoGPS(kWarningUpdates, report(table.Numero()), kError);
    return table.Cierra(&errors);
}

// Numbers each distinct value of the splitting column and writes that number into both tables:
// straight into the main one, and through the shared id into the related one.
bool TParserDBF::SplitData(TSplitData& data, DString& errors, TMonitorProc*) {
    TParserDBF table, related;
    if (!OpenToChange(table, data.table, errors) || !OpenToChange(related, data.relationalTable, errors))
        return false;
    const int id = table.GetNumCampo(data.fieldId), key = table.GetNumCampo(data.fieldUsedToSplitData);
    const int changed = table.GetNumCampo(data.fieldToChange);
    const int relatedId = related.GetNumCampo(data.fieldId),
              relatedChanged = related.GetNumCampo(data.fieldToChange);
    if (!HasColumns({{id, "fieldIdNum"},
                     {key, "fieldUsedToSplitDataMum"},
                     {changed, "fieldToChangeNum"},
                     {relatedId, "fieldIdNumRelational"},
                     {relatedChanged, "fieldToChangeNumRelational"}},
                    errors))
        return false;

    Groups groups;
    std::unordered_map<long long, const SplitDataContainer*> groupOf;
    for (int record = 0; record < table.Numero(); record++) {
        SplitDataContainer& group = groups[Cell(table, record, key).c_str()];
        // True for the first record of a group only. The group takes the counter as it stands and
        // moves it on: at 12 it gets 12 and leaves 13. The counter stays in `data`, so the caller
        // can continue from it.
        if (group.records++ == 0)
            group.number = std::exchange(data.counter, DString() << data.counter.atoi64() + 1);
        // If an id occurs in several groups, the related records follow its last record.
        groupOf[table.Key(record, id, false)] = &group;
        table.SetValorCampo(record, changed, group.number);
    }
    for (int record = 0; record < related.Numero(); record++)
        if (const auto found = groupOf.find(related.Key(record, relatedId, false)); found != groupOf.end())
            related.SetValorCampo(record, relatedChanged, found->second->number);
    // Evaluated in this order: the list of groups is written only after both tables have been
    // closed with all their changes.
    return table.Cierra(&errors) && related.Cierra(&errors) && ListGroups(groups, data.table, errors);
}
