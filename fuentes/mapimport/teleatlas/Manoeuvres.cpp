// What a TeleAtlas delivery says of the ways through junctions: turn rules, signposts and lanes.
#include "files/translations/TIdiomaDef.h"
#include "mapimport/teleatlas/TRedCreator_Teleatlas.h"
#include "vectormaps/fast/MpvfFormat.h"

namespace {

constexpr int kUnknownLanesWarning = 101001;

// The digit with which a part of a sign begins; 0: it isn't shown.
char KindOfSignPart(const DString& type) {
    // Types that share a digit are shown alike. "RN" has its digit here for when no shield row
    // follows it.
    constexpr std::pair<const char*, char> kKinds[] = {{"4I", '1'}, {"9D", '1'}, {"6T", '1'}, {"RN", '2'},
                                                       {"4E", '4'}, {"4G", '5'}, {"4H", '6'}};
    for (const auto& [name, kind] : kKinds)
        if (type == name) return kind;
    return 0;
}

}  // namespace

// Paths of more than three elements, and those over unknown ones, are left out.
auto TRedCreator_Teleatlas::ReadPaths(SourceTable& table, TMonitorProc& monitor) const -> Paths {
    // kAbsent marks a step that no row gave, and must differ from the -1 of an element that isn't
    // known: the first makes a path shorter, the second makes it useless.
    constexpr int kLongest = 3, kAbsent = -2;
    std::unordered_map<long long, std::array<int, kLongest + 1>> steps;
    ForEachRow(table, monitor, [&](int row) {
        auto& own = steps.try_emplace(table.Number(row, "ID"), std::array{kAbsent, kAbsent, kAbsent, kAbsent})
                        .first->second;
        // Sequence numbers 1 to 3 fill the places 0 to 2. Anything higher is clamped into the last
        // place, so number 7 marks the path as too long just as 4 does.
        own[std::clamp<long long>(table.Number(row, "SEQNR") - 1, 0, kLongest)] =
            segments_.Teleatlas64_a_Varno32(table.Number(row, "TRPELID"));
    });
    Paths paths;
    for (const auto& [id, own] : steps) {
        const auto [first, second, third, further] = own;
        // Steps {12, 40, -2, -2} become entry 12, middle -1 and exit 40, and {12, 40, 55, -2}
        // keeps 40 as the middle. {12, 40, -1, -2} is dropped, since its third element exists but
        // isn't known.
        if (first >= 0 && second >= 0 && third != -1 && further == kAbsent)
            paths[id] = third == kAbsent ? Path{first, -1, second} : Path{first, second, third};
    }
    return paths;
}

// Joins each row to its path by ID and finds the node where the turn begins. Rows without a usable
// path, or whose entry has no road piece, are passed over silently.
void TRedCreator_Teleatlas::ForEachTurn(SourceTable& table, const Paths& paths, RoadPieces& pieces,
                                        TMonitorProc& monitor, const VisitTurn& visit) const {
    ForEachRow(table, monitor, [&](int row) {
        const auto path = paths.find(table.Number(row, "ID"));
        const TCarretera3* entry = path == paths.end() ? nullptr : PieceOf(pieces, path->second.entry);
        if (!entry) return;
        const long long junction = table.Number(row, "JNCTID");
        const auto [start, end] = junctions_[entry->segment];
        // The junction must be an end of the entry element, and tells which end of the piece is
        // the node. For a loop, where both ends are the same junction, the end is taken.
        if (junction == start || junction == end)
            visit(row, path->second, junction == end ? entry->end : entry->start);
    });
}

void TRedCreator_Teleatlas::Trata_Maniobras_Prohibidas(RoadPieces& pieces, TMonitorProc& monitor) {
    enum Type { Mandatory = 2102, Prohibited, Priority, Fork = 9401 };
    enum ForkType { MultiLane = 1, MotorwayExit = 9 };
    SourceTable manoeuvres, steps;
    if (!Open(manoeuvres, "mn") || !Open(steps, "mp")) return;
    monitor.Process = DString(PtrIdiomaDef->Fendrilo[14])
                      << " (" << manoeuvres.Count() << ")";  // "Reading the turn restrictions"
    ForEachTurn(manoeuvres, ReadPaths(steps, monitor), pieces, monitor,
                [&](int row, const Path& path, int node) {
                    const long long type = manoeuvres.Number(row, "FEATTYP");
                    // Direct turns cross a single junction; ReadPaths marks them with a negative
                    // middle.
                    const bool direct = path.middle < 0;
                    // A prohibition or a priority over three elements is left out, as these calls
                    // take just an entry, a node and an exit.
                    if (type == Prohibited && direct) Anyade_Maniobra_Prohibida(path.entry, node, path.exit);
                    if (type == Priority && direct) Anyade_Maniobra_Prioritaria(path.entry, node, path.exit);
                    // With a middle element, the obligation is to enter that one, the first after
                    // the node.
                    if (type == Mandatory)
                        Anyade_Maniobra_Obligada(path.entry, node, direct ? path.exit : path.middle);
                    if (type != Fork) return;
                    const long long fork = manoeuvres.Number(row, "BIFTYP");
                    // With no middle element the exit takes both places, and a motorway exit is
                    // stored as a multi-lane fork. The return keeps such a fork from reaching the
                    // two cases below, which need a real middle.
                    if (direct && (fork == MotorwayExit || fork == MultiLane))
                        return Anyade_Bifurcacion_MultiLane(path.entry, node, path.exit, path.exit);
                    if (fork == MotorwayExit)
                        Anyade_Bifurcacion_SalidaAutopista(path.entry, node, path.middle, path.exit);
                    if (fork == MultiLane)
                        Anyade_Bifurcacion_MultiLane(path.entry, node, path.middle, path.exit);
                });
}

// Lane relations are added only for map versions from WithLanguages on; signposts are added for
// all.
void TRedCreator_Teleatlas::Trata_Signpost_Info(RoadPieces& pieces, TMonitorProc& monitor) {
    Anyade_Signpost_Info(pieces, monitor);
    if (mapVersion >= mpvf::WithLanguages) Anyade_Relaciones_Carriles(pieces, monitor);
}

// ---- Signposts

DString TRedCreator_Teleatlas::Get_Signpost_Info(SourceTable& texts, std::vector<int> rows) const {
    // The rows come by value, so the sort leaves the caller's list as it was. Being stable, it
    // keeps rows with equal keys in table order.
    std::ranges::stable_sort(rows, {}, [&](int row) {
        return std::array{texts.Number(row, "SEQNR"), texts.Number(row, "DESTSEQ"),
                          texts.Number(row, "RNPART")};
    });
    DString text;
    long long destination = 1;
    for (size_t i = 0; i < rows.size(); i++) {
        const int row = rows[i];
        const DString type = texts.Text(row, "INFOTYP");
        const long long own = texts.Number(row, "SEQNR");
        // Parts of one destination are joined by "~", and a new sequence number brings the other
        // separator. Starting at 1 makes the first destination begin with "~" as well. Types 4E,
        // 4G and 4E with sequence numbers 1, 1 and 2 and texts A, B and C give "~4A~5B", the
        // separator, then "4C".
        const char* separator = std::exchange(destination, own) == own ? "~" : SignpostSeparator();
        char kind = KindOfSignPart(type);
        // A route number followed by its shield takes both rows. The shield's number replaces the
        // digit by a letter, 3 giving 'D', and is held within 'A' to 'z'; the text is still that
        // of the route number.
        if (type == "RN" && i + 1 < rows.size() &&
            texts.Text(rows[i + 1], "INFOTYP") == "6W")  // the shape of its shield
            kind = char('A' + std::clamp<long long>(texts.Number(rows[++i], "TXTCONT"), 0, 'z' - 'A'));
        if (kind) text << separator << kind << texts.Text(row, "TXTCONT");
    }
    return text;
}

void TRedCreator_Teleatlas::Anyade_Signpost_Info(RoadPieces& pieces, TMonitorProc& monitor) {
    monitor.Detail = "Step 7.5: Abre tabla SG Signpost";
    SourceTable signs, steps, texts;
    // An absent or empty sign table ends the step quietly. Once there are signs, the other two
    // tables are required.
    if (!Open(signs, "sg") || !signs.Count()) return;
    OpenRequired(steps, "sp");
    OpenRequired(texts, "si");
    std::unordered_map<long long, std::vector<int>> rowsOfSign;
    // Grouped in one pass, so that a sign doesn't search the whole text table.
    ForEachRow(texts, monitor, [&](int row) { rowsOfSign[texts.Number(row, "ID")].push_back(row); });
    ForEachTurn(signs, ReadPaths(steps, monitor), pieces, monitor, [&](int row, const Path& path, int node) {
        // Signs whose path has a middle element are left out.
        if (path.middle < 0)
            Anyade_Info_Signpost_Nodo(path.entry, node, path.exit,
                                      Get_Signpost_Info(texts, rowsOfSign[signs.Number(row, "ID")]));
    });
}

// ---- Lanes

void TRedCreator_Teleatlas::Anyade_Lane_Info(TMonitorProc& monitor) {
    using Lanes = TInfoCarrilesVia;
    // Each entry pairs a table and its column with the method that takes the value. Where a
    // vehicle column is named, just the rows with 0 in it count.
    constexpr struct {
        const char *table, *column, *vehicles;
        void (Lanes::*take)(const DString&, int);
    } kTables[] = {{"ll", "DIVIDERTYP", nullptr, &Lanes::Anyade_Registro_LL},
                   {"ld", "DIRECTION", nullptr, &Lanes::Anyade_Registro_LD},
                   {"lf", "DFLANE", "VT", &Lanes::Anyade_Registro_LF},
                   {"le", "LANEEND", nullptr, &Lanes::Anyade_Registro_LE}};
    for (const auto& kind : kTables) {
        SourceTable table;
        // A delivery may lack some of these tables; the others are still read.
        if (!Open(table, kind.table)) continue;
        monitor.Detail = DString("Step 5.8 : Abre tabla ") << kind.table;
        ForEachRoadRow(table, monitor, [&](int row, int segment) {
            // The first row for a segment creates its lanes, so a segment that no table mentions
            // has no entry, which Anyade_Relaciones_Carriles checks for.
            if (!kind.vehicles || !table.Number(row, kind.vehicles))
                (source_.lanes[segment].*kind.take)(table.Text(row, "VALIDITY"),
                                                    int(table.Number(row, kind.column)));
        });
    }
}

// A connection has a row for each pair of lanes that it joins.
void TRedCreator_Teleatlas::Anyade_Relaciones_Carriles(RoadPieces& pieces, TMonitorProc& monitor) {
    // Lanes are gathered over all rows before a turn is stored, because the text for a turn needs
    // the complete set.
    struct TLaneInfoData {
        long long junction;
        std::set<int> lanes{};  // that lead into the turn; emptied once they are stored
    };
    monitor.Detail = "Step 7.5: Abre tabla LN Carriles";
    SourceTable table, steps;
    if (!Open(table, "ln") || !Open(steps, "lp")) return;
    std::unordered_map<long long, TLaneInfoData> connections;
    ForEachRow(table, monitor, [&](int row) {
        const long long id = table.Number(row, "ID"), junction = table.Number(row, "JNCTID");
        TLaneInfoData& connection = connections.try_emplace(id, TLaneInfoData{junction}).first->second;
        // One junction for each ID is essential: it later decides in which direction the entry's
        // lanes are read.
        if (connection.junction != junction)
            FailJob(DString("Inconsistent lane info data: ln.dbf, ID ") << id);
        // atoi stops at the first character that isn't a digit, so this keeps the lane that is
        // left and not the one that is entered.
        connection.lanes.insert(table.Text(row, "FROMTO").atoi());
    });

    std::map<int, int> unknown;
    ForEachTurn(table, ReadPaths(steps, monitor), pieces, monitor, [&](int row, const Path& path, int node) {
        TLaneInfoData& connection = connections.at(table.Number(row, "ID"));
        // ForEachTurn comes here once for each row of a connection. The first visit takes the
        // lanes away, and later ones find the set empty and return, so a turn is stored once.
        const std::set<int> selected = std::exchange(connection.lanes, {});
        if (selected.empty() || path.middle >= 0) return;
        // The connection is stored even if nothing is known of the entry's lanes; their text is
        // added just when there is some.
        Anyade_Info_Carriles_Nodo(path.entry, node, path.exit);
        if (const auto lanes = source_.lanes.find(path.entry); lanes != source_.lanes.end())
            Anyade_LaneInfo_Nodo(path.entry, node, path.exit,
                                 lanes->second.Get_Lane_Info(
                                     selected, connection.junction == junctions_[path.entry][1], unknown));
    });
    // All unknown combinations go into a single warning with their counts, such as "0x07: 3 || ".
    DString list;
    for (const auto& [arrows, count] : unknown) list << DString().Dsprintf("0x%02X: %d || ", arrows, count);
    if (list.strlen()) WarnJob(kUnknownLanesWarning, DString("Unknown lane combinations ") << list);
}
