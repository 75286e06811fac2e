// The instructions of a stretch of a route become what the driver sees and hears.
#include "elements/attachments/TContenedor.h"
#include "geo/positions/Distances.h"
#include "routing/guidance/Instructions.h"
#include "routing/guidance/TRedMapaRutas.h"
#include "routing/network/TRedMapaRedes.h"
#include "settings/TConfig.h"
#include "waypoints/routes/TRuta.h"

namespace {

// Calcula_PJs adds it and Arrows::Make takes it off. A symbol of 5 would be 10005 in between, and
// `% kJunctionMark` gives the 5 back.
constexpr int kJunctionMark = 10000;     // on the symbols of a junction's ends, until their arrow is drawn
constexpr int kAtStart = 0, kAtEnd = 1;  // of a line, for its heading
constexpr float kUsualHeadingMetres = 20;

// An end in the middle of a link is forgotten after the request; the link's other node then stands for it.
int NodeAfter(TRedMapaRedes& networks, const TRutaOnRoad& path, int k) {
    const int next = path[k + 1].node;
    if (next != TPseudoRed::kEnd || networks.pseudo.GetNodo(next)) return next;
    TNodoMapa3 view;
    networks.GetNodo3(path[k].node, view);
    return networks.SetMaskNodos(view.vecinos_node_tramo(path[k].leg.link), *view.network);
}

// ---- Needless waypoints

class Thinning {
public:
    // Judges the waypoints from `first` up to, but not including, `end`; needless_[0] belongs to
    // `first`. An end at or before `first` leaves nothing to judge. The waypoint before `first`
    // may have to take in legs, so `first` must be at least 1.
    Thinning(TRuta& route, int first, int end)
        : route_(route), first_(first), needless_(std::max(end - first, 0)) {}

    // How many went.
    int Run() {
        const int end = first_ + int(needless_.size());
        // Backwards, because a verdict depends on the verdicts for the waypoints that follow. With
        // first 3, end 6 and 4 and 5 needless, leg 3 then takes in legs 4 and 5, and 5 and 4 are
        // removed.
        for (int k = end - 1; k >= first_; k--) Judge(k);
        // Starts one waypoint early, as that one inherits the legs when the first of the stretch
        // goes. Joining has to come before the removal, while the legs are still there.
        for (int k = first_ - 1; k < end; k++)
            if (!Needless(k) && Needless(k + 1)) JoinLegs(k);
        // Going backwards keeps the places still to be visited from shifting. The road path is
        // merged at the same place, since both lists are read with the same index.
        for (int k = end - 1; k >= first_; k--)
            if (Needless(k)) route_.Elimina(k), route_.roadPath->Fusiona(k - 1, k);
        return int(std::ranges::count(needless_, true));
    }

private:
    // A place before `first_` wraps to a huge size_t, so one comparison rejects both sides. Places
    // outside count as kept, which ends the searches.
    bool Needless(int k) const { return size_t(k - first_) < needless_.size() && needless_[k - first_]; }

    // Stops at the end of the stretch at the latest, so a waypoint must exist there.
    int NextKept(int k) const {
        while (Needless(++k)) {
        }
        return k;
    }

    void Judge(int k) {
        constexpr int kSilent[] = {NAV_None,           NAV_JunctionFirst,    NAV_JunctionLast,
                                   NAV_JunctionInside, NAV_RoundaboutNoExit, NAV_RoundaboutExitPassed};
        const int symbol = route_[k].Codigo;
        // The remainder sends a doubtful symbol to the bend test with or without its mark. The
        // silent ones are compared with the mark still on, so the marked end of a junction stays
        // unless its start takes it away below.
        needless_[k - first_] = symbol % kJunctionMark == NAV_Doubtful
                                    ? !DecideByBend(k)
                                    : std::ranges::count(kSilent, symbol) > 0;
        // A marked junction whose start says nothing needs no end either. Its inner waypoints
        // already have their verdicts, so NextKept skips them. An end at the edge of the stretch
        // has no flag and stays.
        if (!Needless(k) || symbol < kJunctionMark) return;
        if (const int next = NextKept(k); route_[next].Codigo == NAV_JunctionLast + kJunctionMark &&
                                          size_t(next - first_) < needless_.size())
            needless_[next - first_] = true;
    }

    // Needless waypoints ahead lend their legs until 20 m are gathered: a leg of 8 m and the next
    // of 15 m make 23. The first waypoint that is kept ends the search, even with fewer metres.
    double HeadingFrom(int k) const {
        TPolilineaCoords ahead;
        do {
            if (route_[k].Polilinea) ahead.Anyade_Puntos_Final(*route_[k].Polilinea);
        } while (ahead.longitud < kUsualHeadingMetres && Needless(++k));
        return StraightHeading(ahead, kUsualHeadingMetres);
    }

    // False: there is nothing to say.
    bool DecideByBend(int k) {
        constexpr double kLeastBend = 40, kBeforeRoundaboutMetres = 30;
        if (!route_[k - 1].Polilinea) return false;
        // The way in is measured on the leg before alone, since the earlier waypoints have no
        // verdict yet. A positive bend is to the right: 55 gives NAV_TurnRight, -55 gives
        // NAV_TurnLeft and 30 gives nothing.
        const double bend =
            TurnDegrees(route_[k - 1].Polilinea->RumboPunto(kAtEnd, kUsualHeadingMetres), HeadingFrom(k));
        if (std::abs(bend) < kLeastBend) return false;
        const TBaliza& next = route_[NextKept(k)];
        // A marked junction less than 30 m before a roundabout stays silent, however sharp its
        // bend.
        if (route_[k].Codigo >= kJunctionMark && EsSimboloEntraRotonda(next.Codigo, false) &&
            Distancia(route_[k].Coord, next.Coord, DIST_Quick) < kBeforeRoundaboutMetres)
            return false;
        route_[k].Codigo = bend > 0 ? NAV_TurnRight : NAV_TurnLeft;
        return true;
    }

    void JoinLegs(int k) {
        TPolilineaCoords* leg = route_[k].Polilinea.get();
        if (!leg) return;
        for (int next = k + 1; Needless(next); next++) {
            if (!route_[next].Polilinea) continue;
            // Where a leg begins with the point on which the last one ended, that point must not
            // be doubled.
            for (const TPuntoCoord& vertex : route_[next].Polilinea->Vertices())
                if (leg->Vertices().empty() || vertex != leg->Vertices().back()) leg->AddVertex(vertex);
        }
        // The length is measured anew because the warnings and arrows made later count by it.
        leg->VerticesChanged();
        leg->Calcula_Longitud();
    }

    TRuta& route_;
    const int first_;
    std::vector<bool> needless_;
};

// ---- Arrows

// Walks backwards: a roundabout's exit comes before its entry, and an arrow joins the one that follows it.
class Arrows {
public:
    explicit Arrows(TRuta& route) : route_(route), path_(*route.roadPath) {}

    // How many waypoints went.
    int Draw(int first, int last) {
        int deleted = 0;
        // A turn needs the leg before it and the waypoint after it, so neither waypoint 0 nor
        // `last` itself gets an arrow.
        for (int k = last - 1; k >= std::max(first, 1); k--) {
            if (path_[k + 1].geometry) later_ = k + 1;
            if (!path_[k].geometry && IsDue(k)) Make(k);
            // Make takes the mark off a junction's end before its start comes up, so the plain
            // symbol matches here. JoinLater has just reset later_, so removing k + 1 leaves no
            // stale place in it.
            if (path_[k].geometry && JoinLater(k) && route_[k + 1].Codigo == NAV_JunctionLast)
                deleted += route_.Elimina_Baliza_Fusionando(k + 1);
        }
        return deleted;
    }

private:
    // How many vertices AddHead puts at the end of an arrow; JoinLater hands the same count to
    // Anyade_Flecha.
    static constexpr int kHeadVertices = 5;

    // The leg before an undecided waypoint may still grow.
    bool IsDue(int k) const {
        const auto isLine = [&](int leg) {
            return route_[leg].Polilinea && route_[leg].Polilinea->puntos.Numero() > 1;
        };
        // An arrow that was merged into an earlier one is not drawn again. Marked symbols and
        // roundabout exits do not wait for an undecided waypoint after them.
        const int symbol = route_[k].Codigo;
        return path_[k].arrows != TPuntRutaOnRoad::kArrowMerged && isLine(k - 1) && isLine(k) &&
               symbol != NAV_None &&
               (route_[k + 1].Codigo != NAV_Undecided || symbol >= kJunctionMark ||
                symbol == NAV_RoundaboutExitTaken);
    }

    // The arrow runs from `tail` metres before the turn to `head` metres after it, 30 each for an
    // ordinary turn. For a junction or a roundabout, the arrow at the start covers its whole leg
    // and the one at the end has no tail, so that the two can meet and be joined.
    void Make(int k) {
        constexpr float kArrowMetres = 30, kRoundaboutHeadingMetres = 60;
        TBaliza& turn = route_[k];
        TPolilineaCoords &in = *route_[k - 1].Polilinea, &out = *turn.Polilinea;
        float tail = kArrowMetres, head = kArrowMetres;
        if (turn.Codigo >= kJunctionMark) {
            turn.Codigo -= kJunctionMark;
            turn.Codigo == NAV_JunctionLast ? tail = 0 : head = out.longitud;
        } else if (turn.Codigo == NAV_RoundaboutExitTaken) {
            // Kept for the entry, which comes up later in the backward walk.
            exit_ = &turn, exitHeading_ = out.RumboPunto(kAtStart, kRoundaboutHeadingMetres);
            tail = 0;
        } else if (EsSimboloEntraRotonda(turn.Codigo, false)) {
            ShowWayThrough(turn, in.RumboPunto(kAtEnd, kRoundaboutHeadingMetres));
            head = out.longitud;
        }
        auto arrow = std::make_unique<TPolilineaCoords>();
        in.CopiaTramoA(*arrow, in.longitud - tail, in.longitud);
        out.CopiaTramoA(*arrow, 0, head);
        // Both parts may hold the point of the turn. If fewer than two points are left there is no
        // direction to show, and the waypoint stays without an arrow.
        arrow->Quitar_Puntos_Repetidos();
        if (arrow->puntos.Numero() < 2) return;
        AddHead(*arrow);
        arrow->Act_AttrLines().color = TColoresIG::LtGreen;
        path_[k].geometry = std::move(arrow);
        path_[k].arrows = 1;
    }

    void ShowWayThrough(TBaliza& entry, double headingIn) {
        // Taking the exit out of the field lets it serve one entry only. Without an exit the entry
        // keeps its symbol as it is.
        TBaliza* exit = std::exchange(exit_, nullptr);
        if (!exit) return;
        exit->SubCodigo = entry.SubCodigo =
            int16_t(Calcula_Giro_Rotonda(headingIn, exitHeading_, entry.Codigo));
        // Runs between the new SubCodigo and the copying, so that the exit gets the texts that go
        // with it.
        SetNavigationSymbolWpt(entry);
        for (const int text : {TBaliza::Overlay, TBaliza::Symbol})
            exit->SetSubString(text, entry.GetSubString(text));
    }

    static void AddHead(TPolilineaCoords& arrow) {
        // The angles are relative to the arrow's heading. The barbs lie 140 degrees off it at
        // 14.424 m, which is about 11 m back and 9.3 m to the side. The tip is 8 m ahead and the
        // notch 8 m behind, and the last corner repeats the first to close the outline.
        constexpr double kBarbRadians = 2.4434612, kBarbMetres = 14.424, kTipMetres = 8, kHeadingMetres = 1;
        constexpr std::pair<double, double> kCorners[kHeadVertices] = {{kBarbRadians, kBarbMetres},
                                                                       {0, kTipMetres},
                                                                       {-kBarbRadians, kBarbMetres},
                                                                       {std::numbers::pi, kTipMetres},
                                                                       {kBarbRadians, kBarbMetres}};
        // The end is copied and the heading taken before the first corner is added, because
        // afterwards the last vertex belongs to the head.
        const TPuntoCoord end = arrow.Vertices().back();
        const double heading = arrow.RumboPunto(kAtEnd, kHeadingMetres);
        for (const auto& [turn, metres] : kCorners) {
            TPuntoCoord corner;
            Calcula_Punto_con_Rumbo_y_Dist(end, corner, heading + turn, metres);
            arrow.AddVertex(corner);
        }
        arrow.VerticesChanged();
    }

    bool JoinLater(int k) {
        if (later_ < 0 || !path_[k].geometry->Anyade_Flecha(path_[later_].geometry.get(), kHeadVertices))
            return false;
        TPuntRutaOnRoad& merged = path_[std::exchange(later_, -1)];
        merged.geometry = nullptr;
        // The flag stops a later Draw over the same waypoint from making the arrow again, now that
        // its geometry is gone.
        merged.arrows = TPuntRutaOnRoad::kArrowMerged;
        return true;
    }

    TRuta& route_;
    TRutaOnRoad& path_;
    int later_ = -1;  // the waypoint of the next arrow
    // The roundabout exit met last on the walk back, until an entry takes it.
    TBaliza* exit_ = nullptr;
    double exitHeading_ = 0;
};

// ---- Words

// The farthest first. The flag asks to add what comes after the turn.
std::vector<TAvisoProximidad> Warnings(const TRuta& route, int k) {
    // The first waypoint has no leg before it, so it gets the near warning alone, or none if it is
    // the start.
    constexpr float kFar = 800, kMiddle = 300, kRoomForBoth = 500, kNearWhenFast = 100, kNearWhenSlow = 60;
    const bool fast = k > 0 && (*route.roadPath)[k - 1].leg.fast;
    const float near = float(AtPaceOfTravel(fast ? kNearWhenFast : kNearWhenSlow));
    if (!k)
        return route[k].Codigo == NAV_Start ? std::vector<TAvisoProximidad>()
                                            : std::vector<TAvisoProximidad>{{near, true}};
    const TBaliza& before = route[k - 1];
    const float leg =
        before.Polilinea ? before.Polilinea->longitud : float(Distancia(before.Coord, route[k].Coord));
    // Rounds down, to hundreds above 100 m: 640 becomes 600 and 45.7 becomes 45.
    const float rounded = leg > 100 ? std::floor(leg / 100) * 100 : std::floor(leg);
    // A leg of 1250 m gives 800, 300 and near, one of 640 m gives 600, 300 and near, and one of
    // 420 m gives 400 and near. The flag is set once in each list.
    if (leg > kRoomForBoth) return {{std::min(rounded, kFar), false}, {kMiddle, true}, {near, false}};
    if (leg > kMiddle) return {{rounded, true}, {near, false}};
    // The single warning of a short leg is not farther away than the leg is long: with near at 60,
    // a leg of 250 m gives 60 and one of 45 m gives 45.
    return {{leg > near ? near : rounded, true}};
}

void AddWords(TRuta& route, int k) {
    TStringNomFitx sound;
    // A waypoint that already has attachments keeps them, so a second pass over the stretch adds
    // no second sound.
    if (route[k].Contenedor || !GetNavigateSound(route[k].Codigo, sound)) return;
    TContenedor& attached = *route[k].CreateContenedor();
    attached.Anyade_Archivo(sound, "", TipoCont_Sonido);
    for (const TAvisoProximidad& warning : Warnings(route, k)) attached.avisos.Anyade(warning);
}

}  // namespace

// Treats a run of first, inside and last waypoints as a single junction: a pseudo node stands for
// it, and the one action found there goes to the first waypoint. It must run before the needless
// waypoints go, because that step relies on the marks and drops the inner waypoints.
void Calcula_PJs(TRedMapaRedes& networks, TRuta& route, int from, int to, const RoutingRules& rules) {
    const TRutaOnRoad& path = *route.roadPath;
    for (int first = from; first <= to; first++) {
        if (route[first].Codigo != NAV_JunctionFirst) continue;
        int last = first + 1;
        while (last <= to && route[last].Codigo == NAV_JunctionInside) last++;
        // A junction that is not complete within the stretch is left untouched, so a call that
        // reaches its end can still find it.
        if (last > to || route[last].Codigo != NAV_JunctionLast) continue;
        // At the edge of the stretch the way on is not known yet, and kNoNode says so.
        const int next = last < to ? NodeAfter(networks, path, last) : kNoNode;
        int previous = path[first].previousNode;
        if (previous == TPseudoRed::kStart) previous = networks.pseudo.BeyondStart(path[first].node);
        const int junction = networks.CreaPseudoNodoPJ(path[first].node, next, path[last].node);
        // References, so the assignments below go straight into the route. Marks are added only
        // under the setting with which Genera_Indicaciones draws arrows, since the drawing is what
        // takes them off.
        int &symbol = route[first].Codigo, &end = route[last].Codigo;
        symbol = GetAccionEnNodo(networks, {junction, previous, next}, rules);
        if (!route[first].nombre.strlen()) route[first].SetSubString(TBaliza::Name, route[last].nombre);
        if (symbol >= NAV_RoundaboutNoExit && symbol <= NAV_LeftRoundaboutEntry)  // cut by the map's border
            end = NAV_RoundaboutNoExit;
        else if (Config->TiempoReal.DrawOnRoadRouteArrows && symbol != NAV_None)
            symbol += kJunctionMark, end += kJunctionMark;
        first = last;
    }
}

void Calcula_Rotondas(TRuta& route, int from, int to) {
    for (int entry = from; entry <= to; entry++) {
        int& symbol = route[entry].Codigo;
        const bool enters = symbol == NAV_RoundaboutEntry || symbol == NAV_LeftRoundaboutEntry;
        // Waypoint 0 is let through without an entry symbol, for a way that begins on the
        // roundabout.
        if (!enters && entry > 0) continue;
        int exits = 0;
        for (int k = entry + 1; k <= to; k++) {
            const int passed = route[k].Codigo;
            if (passed == NAV_RoundaboutNoExit) continue;
            // Passed, no exit, passed, taken counts 3, which makes the entry the symbol two after
            // that of exit 1.
            exits += passed == NAV_RoundaboutExitPassed || passed == NAV_RoundaboutExitTaken;
            // The way begins on the roundabout, and no entry tells the exit.
            if (TStringNomFitx picture; !enters && passed == NAV_RoundaboutExitTaken &&
                                        exits <= kMostRoundaboutExits &&
                                        GetNavigateSymbol(NAV_RoundaboutExit1 + exits - 1, picture))
                route[k].SetSubString(TBaliza::Symbol, picture);
            // An entry without a name takes that of the road on which the roundabout is left.
            if (DString& name = route[entry].nombre;
                enters && passed == NAV_RoundaboutExitTaken && !name.strlen())
                route[entry].SetSubString(TBaliza::Name, route[k].nombre);
            if (passed != NAV_RoundaboutExitPassed) break;
        }
        // More exits than there are symbols for leave the plain entry. The numbering relies on the
        // exit symbols being consecutive.
        if (enters && exits >= 1 && exits <= kMostRoundaboutExits)
            symbol =
                (symbol == NAV_RoundaboutEntry ? NAV_RoundaboutExit1 : NAV_LeftRoundaboutExit1) + exits - 1;
    }
}

int Calcula_Giro_Rotonda(double headingIn, double headingOut, int entrySymbol) {
    constexpr double kBackDegrees = 150, kStraightDegrees = 45;
    const bool left = EsSimboloEntraRotonda(entrySymbol, true);
    const bool firstExit = entrySymbol == (left ? NAV_LeftRoundaboutExit1 : NAV_RoundaboutExit1);
    const double turn = TurnDegrees(headingIn, headingOut);
    // A turn of 170 degrees is a U-turn at the third exit, but NAV_RoundaboutRight at the first.
    // At 30 it is straight on, and from 45 its sign decides.
    const int symbol = std::abs(turn) > kBackDegrees && !firstExit ? NAV_RoundaboutUTurn
                       : std::abs(turn) < kStraightDegrees         ? NAV_RoundaboutStraight
                       : turn > 0                                  ? NAV_RoundaboutRight
                                                                   : NAV_RoundaboutLeft;
    // The shift works because the symbols for left roundabouts stand in the same order as the
    // others.
    return left ? symbol - NAV_RoundaboutStraight + NAV_LeftRoundaboutStraight : symbol;
}

void Elimina_Balizas_Innecesarias(TRuta& route, int from, int& to) {
    // Waypoint 0 has none before it to take in its leg, so judging begins at 1. The waypoint at
    // `to` stays, and `to` follows it to its new place.
    to -= Thinning(route, std::max(from, 1), to).Run();
}

// The two turns before the stretch may still wait for their arrow, or for the one to join.
void Genera_Indicaciones(TRuta& route, int from, int& to) {
    // Drawing comes before the words: it may remove waypoints, which moves `to`, and it takes off
    // marks that would otherwise spoil the lookup of pictures and sounds.
    if (Config->TiempoReal.DrawOnRoadRouteArrows) to -= Arrows(route).Draw(from - 2, to);
    for (int k = from; k <= to; k++) {
        SetNavigationSymbolWpt(route[k]);
        AddWords(route, k);
        route[k].Radio.Set(TRedMapaRutas::kWaypointRadius);
    }
}
