// What is said at one node, from the roads that meet there. Angles are degrees, positive to the right.
#include "geo/positions/Distances.h"
#include "routing/guidance/Instructions.h"
#include "routing/network/TRedMapaRedes.h"
#include "routing/search/TArbolCamino2.h"
#include "routing/search/TDadesCamiCurt.h"

namespace {

// Line types fall in importance as their number rises, so the tests with `<=` against these limits
// ask for a road at least that important.
constexpr int kMotorwayType = 0, kLastMainType = 1, kStreetType = 6;
constexpr double kSlightDegrees = 40, kSharpDegrees = 120, kStraightDegrees = 20, kAlsoAhead = 45;

bool IsHighway(int category) { return category == ROAD_Highway || category == ROAD_Toll; }

// Lower for more important roads.
int Rank(int lineType) {
    // Neighbouring types share a rank, so a change between them doesn't count as a loss of
    // importance: 3 and 4 are both 3, and 5, 6 and 7 are all 6. A type beyond the table, or a
    // negative one, which turns huge as size_t, comes back as it is.
    constexpr int kRanks[] = {0, 0, 2, 3, 3, 6, 6, 6};
    return size_t(lineType) < std::size(kRanks) ? kRanks[lineType] : lineType;
}

// `degrees` is the size of the turn without its sign. The sum needs the three symbols of each side
// to follow one another from slight to sharp: 30 adds 0, 90 adds 1 and 120 adds 2.
TEnumSymbolsNav Turn(double degrees, bool right) {
    return TEnumSymbolsNav((right ? NAV_BearRight : NAV_BearLeft) + (degrees >= kSlightDegrees) +
                           (degrees >= kSharpDegrees));
}

// Serves a single decision: Decide() appends to ways_ and only ever raises the counter and the
// flags, so a second call would mix two results. Whatever uses Angle() or Type() has to wait until
// obtener_datos_senyalizacion() has filled ways_.
class Datos_Calculo {
public:
    // `far`: by where the roads lead to, not by their first metres.
    Datos_Calculo(TRedMapaRedes& networks, const Passage& passage, const RoutingRules& rules, bool far)
        : networks_(networks), rules_(rules), ignoreRestrictions_(rules.options & ROUTE_OnFoot), far_(far) {
        networks.GetNodo3(passage.node, node_);
        FindWays(passage);
        // The second look is for a route that keeps to one map while another road at the node
        // crosses the border. Both indices are then searched again, since they count the entries
        // of the node that replaces the first.
        if (LeadsAcross(in_) || LeadsAcross(out_) || !AnyOther([&](int i) { return LeadsAcross(i); })) return;
        // A route that stays on its map passes the roads beyond the border, too.
        Passage within = passage;
        if (passage.previous == TPseudoRed::kStart) within.previous = networks.pseudo.BeyondStart(node_.id);
        networks.GetNodo3(networks.CreaPseudoNodoPJ(passage.node, passage.next, passage.node), node_);
        FindWays(within);
    }

    TEnumSymbolsNav Decide() {
        if (const TEnumSymbolsNav special = comprobar_rotondas_PJs(); special != NAV_Undecided)
            return special;
        // The special cases come earlier because they cope with an index of -1; from here on both
        // indices are used without a check.
        if (node_.Numero() <= 2 || in_ < 0 || out_ < 0 || in_ == out_) return NAV_None;
        const TEnumSymbolsNav symbol =
            obtener_datos_senyalizacion() && calcular_angulos() ? tratar_alternativas() : NAV_None;
        // Doubt only replaces silence, never a turn. It counts even if the steps above gave up
        // early, but it can be raised only after ways_ is filled, so BendsAfterAnother() finds its
        // headings.
        return symbol == NAV_None && doubtful_ && !BendsAfterAnother() ? NAV_Doubtful : symbol;
    }

    bool AnotherAhead() const {
        return AnyOther([&](int i) { return Open(i) && std::abs(Angle(i)) < kAlsoAhead; });
    }

private:
    void FindWays(const Passage& passage) {
        in_ = networks_.EntryTo(node_, passage.previous, passage.previousSegment);
        out_ = networks_.EntryTo(node_, passage.next, passage.nextSegment);
    }

    bool LeadsAcross(int i) const { return i >= 0 && node_.entries[i].otherMap; }  // the border
    bool OnRamp(int i) const { return node_.vecinos_cat(i) == ROAD_Ramp; }
    bool OnRoundabout(int i) const { return i >= 0 && node_.vecinos_cat(i) == ROAD_Roundabout; }
    // A node with the id kJunction stands for the junction as a whole. If its entries counted as
    // inside, Decide() would answer with a junction symbol and never compare the angles.
    bool InJunction(int i) const {  // the twin nodes at a border are one place, too
        return i >= 0 && node_.id != TPseudoRed::kJunction && (node_.Link(i).pj || LeadsAcross(i));
    }
    // If the route itself leaves by a footpath, the others are ordinary choices again. This needs
    // a valid out_.
    bool IsFootpath(int i) const {  // beside the way of who drives on streets
        return !ignoreRestrictions_ && rules_.IsFootpath(node_.Link(i)) &&
               !rules_.IsFootpath(node_.Link(out_));
    }
    bool Drivable(int i) const { return ignoreRestrictions_ || (node_.vecinos_speed(i) && !IsFootpath(i)); }
    bool Open(int i) const {
        return Drivable(i) && (ignoreRestrictions_ || node_.GetPermisos(in_, i) != TURN_Forbidden);
    }
    int Type(int i) const { return ways_[i].lineType; }
    // Headings point away from the node, so the way in is turned by half a circle to give the
    // direction of travel. Coming from the south its heading is 180, which becomes north; a road
    // to the east is then at +90.
    double Angle(int i) const { return TurnDegrees(ways_[in_].heading + std::numbers::pi, ways_[i].heading); }

    template <class Test>
    bool AnyOther(Test test) const {
        for (int i = 0; i < node_.Numero(); i++)
            if (i != in_ && i != out_ && test(i)) return true;
        return false;
    }

    TEnumSymbolsNav comprobar_rotondas_PJs() const {
        const bool crosses = LeadsAcross(in_) || LeadsAcross(out_);
        // Being on the ring is tested before entering it, because a route that stays on the ring
        // has a roundabout on both sides of the node.
        if (OnRoundabout(in_) && !crosses)
            return !OnRoundabout(out_)                             ? NAV_RoundaboutExitTaken
                   : node_.Numero_Salidas(ignoreRestrictions_) < 2 ? NAV_RoundaboutNoExit
                                                                   : NAV_RoundaboutExitPassed;
        if (OnRoundabout(out_) && !crosses)
            return TurnsClockwise() ? NAV_LeftRoundaboutEntry : NAV_RoundaboutEntry;
        if (InJunction(out_)) return InJunction(in_) ? NAV_JunctionInside : NAV_JunctionFirst;
        return InJunction(in_) ? NAV_JunctionLast : NAV_Undecided;
    }

    // By the sides on which the roundabout's next and previous nodes lie.
    bool TurnsClockwise() const {
        // Seen from the entry, the next node lies left of the other one if traffic turns
        // clockwise. With the next at 330 degrees and the other at 30 the difference is +60, so
        // the answer is true. Without a second ring node on this map it is false.
        const auto bearing = [&](int i) {
            return Demora_Coords(node_.GetCoords(), networks_.GetNodoCoords(networks_.NeighbourOf(node_, i)),
                                 false);
        };
        for (int i = 0; i < node_.Numero(); i++)
            if (i != out_ && OnRoundabout(i) && !node_.entries[i].otherMap && !node_.entries[out_].otherMap)
                return TurnDegrees(bearing(out_), bearing(i)) > 0;
        return false;
    }

    // False: the route has no choice, or simply follows its road.
    bool obtener_datos_senyalizacion() {
        const int permission = node_.GetPermisos(in_, out_);
        const bool fromHighway = IsHighway(node_.vecinos_cat(in_)),
                   ontoHighway = IsHighway(node_.vecinos_cat(out_));
        leavingHighway_ = fromHighway && !ontoHighway;
        ontoRamp_ = node_.vecinos_cat(out_) == ROAD_Ramp;
        // This return leaves ways_ empty and doubtful_ false, so Decide() answers NAV_None without
        // touching an angle.
        if ((permission == TURN_Preferred && !ontoRamp_) || (ontoHighway && !fromHighway)) return false;

        // One element for each entry and in the same order, as in_, out_ and every loop index
        // serve both lists.
        for (int i = 0; i < node_.Numero(); i++) {
            ways_.push_back(networks_.vecinos_rumbo_nom(node_, i));
            if (far_) ways_[i].heading = ways_[i].farHeading;
        }
        int continuation = CountAlternatives();
        if (!alternatives_) return false;
        // The name is asked only where the map prefers no road. amongMainRoads_ is still false
        // here, and may be raised now if both roads are main ones and the name changes.
        if (continuation < 0 && ways_[in_].name.strlen() && !amongMainRoads_ && permission > TURN_WithLanes) {
            continuation = ContinuationByName();
            if (ways_[out_].name.strlen() && std::max(Type(in_), Type(out_)) <= kLastMainType)
                amongMainRoads_ = ways_[in_].name != ways_[out_].name;
        }
        return ontoRamp_ || continuation != out_;
    }

    // Answers the one that the map prefers, or -1.
    int CountAlternatives() {
        // Besides its answer this sets alternatives_, doubtful_ and amongMainRoads_, which the
        // later steps read.
        const auto motorwayRamp = [&](int i) {
            return Type(i) == kMotorwayType && node_.vecinos_cat(i) == ROAD_Ramp;
        };
        const bool renamed = !(ways_[in_].name == ways_[out_].name);
        int preferred = -1;
        for (int i = 0; i < node_.Numero(); i++) {
            if (i == in_ || i == out_ || node_.entries[i].otherMap) continue;
            const bool straighter = std::abs(Angle(i)) < std::abs(Angle(out_));
            // A street that takes another name as it bends, while a footpath goes on straighter, is a turn.
            doubtful_ |= IsFootpath(i) ? renamed && straighter : !Drivable(i);
            // Closed roads have had their say in doubtful_ by now, but they aren't alternatives
            // and can't make this a place among main roads.
            if (!Open(i)) continue;
            // So is one that keeps its name, where a straighter one has it, too.
            doubtful_ |=
                straighter && !renamed && ways_[i].name.strlen() && ways_[i].name == ways_[out_].name;
            if (node_.GetPermisos(in_, i) == TURN_Preferred) preferred = i;
            amongMainRoads_ |=
                motorwayRamp(in_) || motorwayRamp(out_) ||
                (std::max(Type(i), Type(out_)) <= kLastMainType && node_.vecinos_cat(i) != ROAD_Ramp);
            alternatives_++;
        }
        return preferred;
    }

    int ContinuationByName() const {
        // The name has to go on along a road of no lower rank: from type 3, a road of type 4
        // continues it and one of type 5 doesn't. Outside a joined junction a second such road
        // makes the name useless as a guide.
        constexpr double kWidestBend = 45;
        const auto continues = [&](int i) {
            return ways_[i].name == ways_[in_].name && Rank(Type(i)) <= Rank(Type(in_));
        };
        const bool only = node_.id == TPseudoRed::kJunction || !AnyOther(continues);
        return continues(out_) && only && std::abs(Angle(out_)) <= kWidestBend ? out_ : -1;
    }

    // False: no other road could be taken for the route's.
    bool calcular_angulos() {
        // Adds a unit vector for each open way, the route's own included, and measures the route
        // from the direction of the sum. With the route at 20 and one other at 0 the sum points to
        // 10, so fromMean_ is +10. A sum that points backwards is reversed first.
        constexpr double kNearlyStraight = 30, kBackwards = 90, kClearBend = 75;
        vector2D mean(0, 0);  // x ahead, y to the right
        for (int i = 0; i < node_.Numero(); i++) {
            vector2D way;
            way.Set_Polar(1, Angle(i) * std::numbers::pi / 180);
            if (i != in_ && Open(i)) mean = mean + way;
        }
        fromMean_ = TurnDegrees((mean.x < 0 ? -mean : mean).Angulo(), Angle(out_) * std::numbers::pi / 180);
        const double turn = std::abs(Angle(out_));
        // Below 30 degrees only roads less than 90 degrees off can compete with the route; from 30
        // on any open road can.
        if (!AnyOther([&](int i) {
                return Open(i) && (turn >= kNearlyStraight || std::abs(Angle(i)) < kBackwards);
            }) ||
            turn == 0)
            return false;
        doubtful_ |= turn >= kClearBend;
        return true;
    }

    // Where that bends away under another name, and a lesser one goes on ahead, it has to be said.
    bool StaysOnMostImportantRoad() const {
        const bool bendsAway = std::abs(Angle(out_)) >= kSlightDegrees &&
                               !(ways_[in_].name == ways_[out_].name) && AnotherAhead();
        // The way out may be lesser than the way in, provided that each other drivable road is
        // lesser still. Types 2 in, 3 out and 5 aside rank 2, 3 and 6, so nothing is said; a type
        // 4 aside ties with the way out and ends the silence. Drivable() is used here, so a road
        // with a forbidden turn counts too.
        return !bendsAway && !amongMainRoads_ && !ignoreRestrictions_ &&
               Rank(Type(in_)) <= Rank(Type(out_)) && !AnyOther([&](int i) {
                   return Drivable(i) &&
                          (Rank(Type(i)) <= Rank(Type(out_)) || (ontoRamp_ && Type(i) <= kStreetType));
               });
    }

    // The road itself goes on, and only ramps and lesser roads leave it: none ahead where it bends, and none
    // straighter where it hardly does.
    bool GoesOnPastSideRoads() const {
        // A road that doesn't count as leaving competes at any angle. For the rest the bend
        // decides: at 15 degrees a side road at 12 competes and one at 30 doesn't, at 25 degrees
        // both do, and below 10 neither does.
        constexpr double kDistinct = 10;
        const double turn = std::abs(Angle(out_));
        const auto competes = [&](int i) {
            const bool leaves = OnRamp(i) || Type(i) > std::max(Type(out_), kLastMainType);
            const double ahead = std::abs(Angle(i));
            return !leaves ||
                   (turn >= kStraightDegrees ? ahead < kAlsoAhead : turn >= kDistinct && ahead <= turn);
        };
        return Type(in_) == Type(out_) && Type(out_) != kMotorwayType && !OnRamp(in_) && !ontoRamp_ &&
               !ignoreRestrictions_ && turn < kSlightDegrees &&
               !AnyOther([&](int i) { return Open(i) && competes(i); });
    }

    // Told from the straightest of the others ahead, if there is one.
    bool LiesToTheRight() const {
        // With no other road ahead the reference stays 0, and the sign of the own angle decides. A
        // way out at +5 lies to the left if the other goes at +15.
        double reference = 0, straightest = kAlsoAhead;
        for (int i = 0; i < node_.Numero(); i++)
            if (const double turn = std::abs(Angle(i));
                i != in_ && i != out_ && Open(i) && turn < straightest)
                straightest = turn, reference = Angle(i);
        return Angle(out_) > reference;
    }

    // Straight on at first, and only then to a side on which another street has left: no turn.
    bool BendsAfterAnother() const {
        // A positive product means the same side. At 5 degrees now and 40 later, another road at
        // 30 to the right explains the bend, so Decide() raises no doubt.
        const double later = TurnDegrees(ways_[in_].heading + std::numbers::pi, ways_[out_].farHeading);
        return std::abs(Angle(out_)) < kStraightDegrees && AnyOther([&](int i) {
                   return Open(i) && std::abs(Angle(i)) >= kStraightDegrees && Angle(i) * later > 0;
               });
    }

    // The straightest way, with others on both sides.
    bool IsMiddleWay() const {
        const auto isBeside = [&](int side) {
            return AnyOther(
                [&](int i) { return Open(i) && Angle(i) * side > 0 && std::abs(Angle(i)) < kAlsoAhead; });
        };
        return isBeside(-1) && isBeside(1) &&
               !AnyOther([&](int i) { return Open(i) && std::abs(Angle(i)) <= std::abs(Angle(out_)); });
    }

    // The order matters: the silent cases come first, then the exits from a highway, the main
    // roads, and ordinary streets last.
    TEnumSymbolsNav tratar_alternativas() const {
        constexpr double kNarrowFork = 10, kWideFork = 75, kNoTurn = 10;
        if (StaysOnMostImportantRoad() || GoesOnPastSideRoads()) return NAV_None;
        const double turn = std::abs(Angle(out_)), fork = std::abs(fromMean_);
        const bool nearlyStraight = turn < kStraightDegrees;
        // With one alternative the side is relative to it, not to the own bend: a way out at -12
        // beside another at -40 has its mean at -26, lies 14 to the right of that and is told as
        // right.
        const bool right = alternatives_ == 1 ? fromMean_ > 0
                           : nearlyStraight   ? LiesToTheRight()
                                              : Angle(out_) > 0;
        if (leavingHighway_ && Type(out_) != kMotorwayType)
            return right ? NAV_HighwayExitRight : NAV_HighwayExitLeft;
        if (!leavingHighway_ && nearlyStraight && IsMiddleWay()) return NAV_None;
        if (leavingHighway_ || amongMainRoads_) return OnMainRoads(turn, right);
        if (alternatives_ > 1) return nearlyStraight && !AnotherAhead() ? NAV_None : Turn(turn, right);
        // With two open ways fromMean_ is half the angle between them, so this is a fork of less
        // than 20 degrees. It is always told, however straight the way out is.
        if (fork < kNarrowFork)
            return Type(out_) != kMotorwayType ? Turn(0, right) : right ? NAV_KeepRight : NAV_KeepLeft;
        if (fork > kWideFork || !AnotherAhead())
            return nearlyStraight ? NAV_None : Turn(turn, Angle(out_) > 0);
        return turn < kNoTurn ? NAV_None : Turn(turn, right);
    }

    TEnumSymbolsNav OnMainRoads(double turn, bool right) const {
        constexpr double kStraightThroughJunction = 8, kDeadStraight = 2, kClearFork = 20;
        // A motorway is kept to rather than turned onto, unless it bends by 40 degrees or more.
        if (Type(out_) == kMotorwayType && turn < kSlightDegrees) return right ? NAV_KeepRight : NAV_KeepLeft;
        if ((node_.id == TPseudoRed::kJunction && turn < kStraightThroughJunction) ||
            (turn < kDeadStraight && std::abs(fromMean_) > kClearFork))
            return NAV_None;
        if (!leavingHighway_ && !AnotherAhead()) {
            if (turn < kStraightDegrees) return NAV_None;
            right = Angle(out_) > 0;  // with nothing else ahead, by its own bend
        }
        // The cap keeps turns among main roads from being called sharp: 130 becomes 40, which
        // gives the middle symbol. Leaving a highway gives the slight one.
        return Turn(leavingHighway_ ? 0 : std::min(turn, kSlightDegrees), right);
    }

    TRedMapaRedes& networks_;
    const RoutingRules& rules_;
    const bool ignoreRestrictions_, far_;
    TNodoMapa3 node_;
    // Indices into node_.entries; negative if the route has no such entry there.
    int in_, out_;
    std::vector<TRedMapaRedes::Way> ways_;
    // Other open roads on this map, the way out not included.
    int alternatives_ = 0;
    bool doubtful_ = false, leavingHighway_ = false, ontoRamp_ = false, amongMainRoads_ = false;
    double fromMean_ = 0;  // of the way out, from the mean of all ways that are open
};

}  // namespace

double TurnDegrees(double fromHeading, double toHeading) {
    // Takes radians and answers from -180 to 180 by the shorter way round: from 350 degrees to 10
    // it is +20, not -340.
    return std::remainder(toHeading - fromHeading, 2 * std::numbers::pi) * 180 / std::numbers::pi;
}

TEnumSymbolsNav GetAccionEnNodo(TRedMapaRedes& networks, const Passage& passage, const RoutingRules& rules) {
    Datos_Calculo near(networks, passage, rules, false);
    const TEnumSymbolsNav symbol = near.Decide();
    // The range test needs the six turn symbols to lie together in the enumeration. Where nothing
    // else leads ahead, a fresh object decides again by the far headings, and its answer stands
    // even if it is silence.
    const bool byOwnBend = symbol >= NAV_BearRight && symbol <= NAV_SharpLeft && !near.AnotherAhead();
    return byOwnBend ? Datos_Calculo(networks, passage, rules, true).Decide() : symbol;
}
