// The turn bans and signposts of a Navteq delivery.
#include "mapimport/navteq/TRedCreator_Navteq.h"

namespace {

constexpr int kNoConditionsWarning = 25011, kNoSignsWarning = 25012;

// The result lies in [0, 2 pi). Headings from atan2 differ by at most one full turn, so adding two
// keeps the dividend positive, as fmod would otherwise return a negative angle. From 3 to -3: -6 +
// 12.566 = 6.566, which leaves 0.283.
double ClockwiseFrom(double from, double to) {
    constexpr double kFullTurn = 2 * std::numbers::pi;
    return std::fmod(to - from + 2 * kFullTurn, kFullTurn);
}

}  // namespace

// Manoeuvres over more than two links are left out.
void TRedCreator_Navteq::Trata_Maniobras_Prohibidas(RoadPieces& pieces, TMonitorProc& monitor) {
    // The conditions are read while the pieces are filled. Without them this step ends here,
    // before the bans across dividers too.
    if (!conditions_) return WarnMissingFile(kNoConditionsWarning, job_.WorkFile("Cdms", "dbf"));
    SourceTable table;
    OpenRequired(table, "Rdms");
    monitor.Process = "Parseando Rdms.dbf";
    std::set<std::pair<long long, long long>> longer;
    const auto keyOf = [&](int row) {
        return std::pair(table.Number(row, "LINK_ID"), table.Number(row, "COND_ID"));
    };
    // A pass of its own, because a longer manoeuvre also has a row with number 1. In a single pass
    // that row would already have banned its first turn before the second row showed up.
    ForEachRow(table, monitor, [&](int row) {
        if (table.Number(row, "SEQ_NUMBER") != 1) longer.insert(keyOf(row));
    });
    ForEachRow(table, monitor, [&](int row) {
        if (const auto key = keyOf(row); longer.contains(key) || !conditions_->turnBans.contains(key.second))
            return;
        const int from = SegmentOf(table, row, "LINK_ID"), to = SegmentOf(table, row, "MAN_LINKID");
        if (const int node = Get_Vectors_Intersec(pieces, from, to); node != kNoNode)
            Anyade_Maniobra_Prohibida(from, node, to);
    });
    BanTurnsAcrossDividers(pieces, monitor);
}

// Where a divided road goes on, nobody crosses its middle to or from a side road.
void TRedCreator_Navteq::BanTurnsAcrossDivider(const TCarretera3& arriving,
                                               std::span<const TCarretera3* const> atItsEnd) {
    const int node = arriving.end;
    const auto goesOn = [&](const TCarretera3* piece) {
        return piece != &arriving && streets_[piece->segment].divided;
    };
    // With none the divided road ends here, and with several it is unclear which one continues it;
    // neither case gets bans.
    if (std::ranges::count_if(atItsEnd, goesOn) != 1) return;
    const TCarretera3& onward = **std::ranges::find_if(atItsEnd, goesOn);
    const auto heading = [&](const TCarretera3& piece) {
        return streets_[piece.segment].leaving[piece.start != node];
    };

    for (const TCarretera3* side : atItsEnd) {
        if (side == &arriving || side == &onward) continue;
        // All headings point away from the node. Arriving northwards, the own road lies south and
        // the onward one north, half a turn on. A side road to the west is a quarter turn
        // clockwise from south, so it is on the left; one to the east is three quarters, so it is
        // not.
        const double angle = ClockwiseFrom(heading(arriving), heading(*side));
        const bool onTheLeft = angle > 0 && angle < ClockwiseFrom(heading(arriving), heading(onward));
        const bool beyondDivider = onTheLeft != job_.Has(JOB_LeftHandTraffic);  // for who arrives
        // In right-hand traffic a side road on the left loses the turn from the arriving road into
        // it and the turn from it to the onward road. For one on the right, the same two bans
        // apply to the opposite direction of travel.
        if (side->SentidoOk(node))
            Anyade_Maniobra_Prohibida((beyondDivider ? arriving : onward).segment, node, side->segment);
        if (side->SentidoOk(side->Nodo_Contrario(node)))
            Anyade_Maniobra_Prohibida(side->segment, node, (beyondDivider ? onward : arriving).segment);
    }
}

void TRedCreator_Navteq::BanTurnsAcrossDividers(RoadPieces& pieces, TMonitorProc& monitor) {
    // Pieces without a segment must go, since the segment is the index into streets_.
    auto roads =
        pieces | std::views::filter([](const TCarretera3& piece) { return piece.segment != kNoSegment; });
    std::unordered_map<int, std::vector<const TCarretera3*>> atNode;
    // All wanted nodes are entered before any piece is listed; otherwise pieces that precede the
    // divided one would be missed.
    for (const TCarretera3& piece : roads)
        if (streets_[piece.segment].divided) atNode[piece.end];
    for (const TCarretera3& piece : roads)
        for (const int node : {piece.start, piece.end})
            if (const auto wanted = atNode.find(node); wanted != atNode.end())
                wanted->second.push_back(&piece);
    for (const TCarretera3& piece : roads)
        if (streets_[piece.segment].divided)
            BanTurnsAcrossDivider(piece, atNode[piece.end]), StopIfCancelled(monitor);
}

// Each row is a destination, made of parts that begin with their kind.
DString TRedCreator_Navteq::Get_Signpost_Info(SourceTable& signs, int first, int end) const {
    constexpr char kPlace = '1', kRouteNumber = '2', kExitNumber = '4';
    DString text;
    bool hasExit = false;
    for (int row = first; row < end; row++) {
        const char* separator = SignpostSeparator();
        const auto add = [&](char kind, const DString& value) {
            // The first part written for a row gets the signpost separator, later ones "~". Exit
            // 12 with route A2 gives the separator, then "412~2A2".
            if (value.strlen()) text << std::exchange(separator, "~") << kind << value;
            return value.strlen() > 0;
        };
        // Just the first exit number found goes into the text, even if later rows repeat it.
        if (!hasExit) hasExit = add(kExitNumber, signs.Text(row, "EXIT_NUM"));
        add(kRouteNumber, signs.Text(row, "BR_RTEID"));
        if (const DString type = signs.Text(row, "SIGN_TXTTP"); type == "B" || type == "T") {
            DString place = signs.Text(row, "SIGN_TEXT");
            place.ProperCase();
            add(kPlace, place);
        }
        add(kRouteNumber, signs.Text(row, "TOW_RTEID"));
    }
    return text;
}

void TRedCreator_Navteq::Trata_Signpost_Info(RoadPieces& pieces, TMonitorProc& monitor) {
    SourceTable signs;
    if (!Open(signs, "Signs")) return WarnMissingFile(kNoSignsWarning, job_.WorkFile("Signs", "dbf"));
    monitor.Process = "Parseando SignPost Info";
    const auto keyOf = [&](int row) {
        return std::array{signs.Number(row, "SIGN_ID"), signs.Number(row, "SRC_LINKID"),
                          signs.Number(row, "DST_LINKID")};
    };
    int first = 0;
    ForEachRow(signs, monitor, [&](int row) {
        // Rows of one sign and link pair must be adjacent. With keys A, A, B, row 0 waits, row 1
        // writes rows 0 to 1, and row 2 writes itself.
        if (row + 1 < signs.Count() && keyOf(row + 1) == keyOf(row)) return;
        const int from = SegmentOf(signs, row, "SRC_LINKID"), to = SegmentOf(signs, row, "DST_LINKID");
        if (const int node = Get_Vectors_Intersec(pieces, from, to); node != kNoNode)
            Anyade_Info_Signpost_Nodo(from, node, to, Get_Signpost_Info(signs, first, row + 1));
        // Moves on even when no node was found, or the next sign would take over these rows.
        first = row + 1;
    });
}
