/*
 * Chains road elements into longer roads wherever a junction joins just two of them, and puts
 * their lines together. Lee, or Anyade with Reordena and CreaTablaTramos, settles which elements
 * form a road; AnyadeTramo then collects their points, and BuscaVector hands out the finished
 * course once until ResetEnviados. Elements refer to roads by index in roads_, so entries there
 * are emptied but not removed.
 */
#include "mapimport/teleatlas/TTablaSimplific.h"

#include "files/TFicheroZKV.h"
#include "files/translations/TIdiomaDef.h"
#include "mapimport/JobWork.h"

namespace {
// A record has five ids of 8 bytes and two signs of 1, which makes 42.
constexpr int kMagic = 31415, kRecordBytes = 42;
}

// ---- Junctions

void TTablaSimplific::Reordena() { std::ranges::stable_sort(junctions_, {}, &TTripet::junction); }

bool TTablaSimplific::HasJunction(long long id) const {
    // Relies on the order that Reordena makes; after Anyade it has to be called before this
    // search.
    return std::ranges::binary_search(junctions_, id, {}, &TTripet::junction);
}

bool TTablaSimplific::Lee(const TStringNomFitx& name) {
    TFicheroZKV file;
    if (!file.Abre(name, file.MF_Read | file.MF_Binary)) return false;
    int magic, count;
    file >> magic >> count;
    // The count is held against the bytes that are left before anything is allocated: 84 bytes
    // allow 2 records at most.
    if (magic != kMagic || count < 0 || count > (file.FileSize64() - file.PosActual64()) / kRecordBytes)
        FailJob(WithNames(PtrIdiomaDef->Fendrilo[22501], name));  // "The table %s is damaged"
    junctions_.resize(count);
    for (TTripet& t : junctions_)
        file >> t.junction >> t.elementA >> t.elementB >> t.farA >> t.farB >> t.signA >> t.signB;
    Reordena();
    CreaTablaTramos();
    return true;
}

void TTablaSimplific::Guarda(const TStringNomFitx& name) const {
    TFicheroZKV file;
    if (file.Abre(name, file.MF_Write | file.MF_Binary)) {
        // The fields go out in the order in which Lee reads them; a change here needs the same one
        // there and in kRecordBytes.
        file << kMagic << int(junctions_.size());
        for (const TTripet& t : junctions_)
            file << t.junction << t.elementA << t.elementB << t.farA << t.farB << t.signA << t.signB;
    }
    if (!file.CierraEx()) FailWriting(name);
}

// ---- Roads

void TTablaSimplific::TTramoUnido::Invierte() {
    // The points stay as they came: the turned signs make Exporta read them backwards.
    std::ranges::reverse(elements);
    for (TTramito& element : elements) element.sign = -element.sign;
    std::swap(start, end);
}

// The road of an element; a new one runs from the far node to the junction.
int TTablaSimplific::RoadEndingAt(long long junction, long long element, long long farNode, int sign) {
    // An element that already has a road keeps it, and the far node and sign given here are then
    // ignored.
    if (roadOfElement_.AnyadeEq(element, int(roads_.size())))
        roads_.push_back({{{element, sign}}, farNode, junction});
    return BuscaTramoUnidoPorTramito(element);
}

// The shorter road goes into the longer. Roads that would close a ring, or don't meet there, stay apart.
void TTablaSimplific::CreaTablaTramos() {
    roads_.clear(), roadOfElement_ = {};
    // The joining happens inside the predicate. A junction for which it returns true leaves the
    // list, so HasJunction no longer hides it from the network.
    std::erase_if(junctions_, [&](const TTripet& t) {
        // Both roads are made to end at the junction, but the record runs away from it along B,
        // hence the turned sign.
        int kept = RoadEndingAt(t.junction, t.elementA, t.farA, t.signA),
            gone = RoadEndingAt(t.junction, t.elementB, t.farB, -t.signB);
        if (roads_[kept].elements.size() < roads_[gone].elements.size()) std::swap(kept, gone);
        TTramoUnido &longer = roads_[kept], &shorter = roads_[gone];
        const bool atEnd = longer.end == t.junction;
        // Turns the shorter road so that it continues the longer one at whichever end touches the
        // junction.
        if ((atEnd ? shorter.start : shorter.end) != t.junction) shorter.Invierte();
        const bool meet =
            atEnd ? shorter.start == t.junction : shorter.end == t.junction && longer.start == t.junction;
        // With A from 1 to 2 and B from 2 back to 1, the joined road would start and end at 1, so
        // they stay apart.
        if (kept == gone || !meet || (atEnd ? longer.start == shorter.end : longer.end == shorter.start))
            return true;
        for (const TTramito& element : shorter.elements) roadOfElement_.SetValor32(element.element, kept);
        longer.elements.insert(atEnd ? longer.elements.end() : longer.elements.begin(),
                               shorter.elements.begin(), shorter.elements.end());
        atEnd ? longer.end = shorter.end : longer.start = shorter.start;
        // Comes last, after its elements have been renumbered and copied. The empty road keeps its
        // place so that other indices hold.
        shorter.elements = {};
        return false;
    });
}

void TTablaSimplific::TTramoUnido::Exporta(TPolilineaCoords& line) const {
    std::vector<TPuntoCoord> points;
    for (const TTramito& element : elements) {
        // Neighbouring elements share the vertex at their junction, and one copy goes: lines of 3
        // and 4 points make 6.
        if (!points.empty()) points.pop_back();
        if (element.sign < 0)
            points.insert(points.end(), element.points.rbegin(), element.points.rend());
        else
            points.insert(points.end(), element.points.begin(), element.points.end());
    }
    line.SetVertices(points);
    line.sentido = int8_t(elements[0].sign < 0 ? -elements[0].direction : elements[0].direction);
    line.VerticesChanged();
}

bool TTablaSimplific::AnyadeTramo(TPolilineaCoords& line, long long id, long long& start, long long& end) {
    const int index = BuscaTramoUnidoPorTramito(id);
    if (index < 0) return false;
    TTramoUnido& road = roads_[index];
    TTramito& element = *std::ranges::find(road.elements, id, &TTramito::element);
    // An element that comes a second time must not be counted again, or the road would seem
    // complete too early.
    if (!element.points.empty()) return false;
    // Stored before Exporta, which overwrites this same line.
    element.points.assign(line.Vertices().begin(), line.Vertices().end()), element.direction = line.sentido;
    if (++road.filled < road.elements.size()) return false;
    road.Exporta(line);
    start = road.start, end = road.end;
    return true;
}

auto TTablaSimplific::BuscaVector(long long element, TPolilineaCoords& line) -> Answer {
    const int index = BuscaTramoUnidoPorTramito(element);
    // While elements are lacking the road counts as not joined, and each element keeps its own
    // line.
    if (index < 0 || roads_[index].filled < roads_[index].elements.size()) return NotJoined;
    if (std::exchange(roads_[index].sent, true)) return SentBefore;
    roads_[index].Exporta(line);
    return Exported;
}

void TTablaSimplific::ResetEnviados() {
    for (TTramoUnido& road : roads_) road.sent = false;
}
