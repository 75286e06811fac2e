/*
 * Joins the road networks of finished maps in pairs, so that a route can leave one at a border
 * node and go on in the other. Unifica_Mapas reads the pairs and hands each to LinkPair, which
 * opens a copy of both maps, has Linka_Redes_vmap link the detailed and the simplified networks,
 * and then puts the copies in place. A link is kept at both ends: each border node holds the id of
 * the other network and the node there.
 */
#include "mapimport/MapLinking.h"

#include "files/Warning_VarnoGPS.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "mapimport/SourceJoining.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "routing/network/TRedesMapa.h"
#include "vectormaps/fast/TMapaVectorialFast.h"

namespace {

constexpr int kMostPairs = 100, kLinkedNotice = 10002, kNoticeKind = 2;

// The calls go in the order constructor, Network, Save, Finish. Save releases the map, so Network
// must not be called after it.
class MapCopy {
public:
    MapCopy(const TStringNomFitx& file, TMonitorProc& monitor) : file_(file), copy_(file), monitor_(monitor) {
        DString error;
        TPolilineaCoords border;
        const auto opens = [&] {
            return TFitxUtils::Copy(file, copy_.name, error, true, &monitor) &&
                   map->Lee_Cabecera(copy_.name, error, &monitor, border, false);
        };
        // "The map %s can't be opened. %s"
        Require(Exists(file) && opens(), monitor, WithNames(PtrIdiomaDef->Fendrilo[23060], file, error));
        // Save has to know whether the copy ends in a checksum, as it cuts one off only then. The
        // value itself isn't needed.
        unsigned ignored;
        hasChecksum_ = file.FileCrc32(ignored, FCA_Check, &monitor);
        // An id of 0 can't be linked, because 0 in a border node stands for no link.
        if (!map->internationalId || !map->seriesId)
            // "%s has no number of its own (internationalId), so it ..."
            FailJob(WithNames(PtrIdiomaDef->Fendrilo[23035], file.nom_fitx_ext()));
    }

    TRedMapa& Network(bool fast) const { return map->GetRedesMapa()->GetRed(fast); }

    void Save() {
        for (const bool fast : {false, true})
            if (Network(fast).EsOk() && !Network(fast).ReGuarda_NodosEx()) FailWriting(file_);
        // The map is destroyed before its copy is resized and read as a plain file.
        map = nullptr;
        unsigned checksum;
        // The former checksum doesn't fit the changed nodes. Left at the end, it would be counted
        // as data by the new one.
        if (hasChecksum_) resize_file(PathOf(copy_.name), file_size(PathOf(copy_.name)) - sizeof checksum);
        Require(copy_.name.FileCrc32(checksum, FCA_Add, &monitor_), monitor_, "CRC32 not Added");
    }
    void Finish() { copy_.Finish(); }

private:
    const TStringNomFitx file_;
    PartialFile copy_;
    TMonitorProc& monitor_;
    bool hasChecksum_ = false;

public:
    std::unique_ptr<TMapaVectorialFast> map = std::make_unique<TMapaVectorialFast>(nullptr);
};

// False: no road leads from one to the other.
bool LinkPair(const TStringNomFitx& first, const TStringNomFitx& second, TMonitorProc& monitor) {
    monitor.Process = first.nom_fitx_ext() << " - " << second.nom_fitx_ext();
    std::deque<MapCopy> copies;
    copies.emplace_back(first, monitor);
    // A map paired with itself gets one copy, and a and b are then the same object. Two copies
    // would compete for the place of one file. The deque builds its elements in place, so the
    // references stay valid.
    if (first.View() != second.View()) copies.emplace_back(second, monitor);
    MapCopy &a = copies.front(), &b = copies.back();
    // "%s and %s belong to different series (serieId)."
    if (a.map->seriesId != b.map->seriesId)
        FailJob(WithNames(PtrIdiomaDef->Fendrilo[23034], first.nom_fitx_ext(), second.nom_fitx_ext()));
    for (const bool fast : {false, true}) Linka_Redes_vmap(a.Network(fast), b.Network(fast));
    // Only the detailed network decides whether the maps meet.
    const bool crossing = std::ranges::count(a.Network(false).borderNodes, b.Network(false).idInternacional,
                                             &TNodoMapaEx::idInternacional);
    // Both copies are saved before the first takes its place, so a failed write leaves the pair as
    // it was. They are saved even without a crossing, since links of an earlier run may have been
    // cleared.
    for (MapCopy& copy : copies) copy.Save();
    for (MapCopy& copy : copies) copy.Finish();
    if (!crossing) return false;
    const DString names = WithNames(PtrIdiomaDef->Fendrilo[22511], first.nom_fitx_ext(),
                                    second.nom_fitx_ext());  // "%s and %s are linked"
    Warning_VarnoGPS(kLinkedNotice, names, kNoticeKind);
    return true;
}

}  // namespace

void Linka_Redes_vmap(TRedMapa& a, TRedMapa& b) {
    // The root is about 0.00000895 degrees, and a degree of latitude is some 111 km.
    constexpr double kSamePlace = 8.0146639e-11f;  // square degrees: a metre
    // Former links between these two go first, in both directions, so that none points at a node
    // that no longer matches.
    for (const auto& [own, other] : {std::pair(&a, &b), {&b, &a}})
        for (TNodoMapaEx& border : own->borderNodes)
            if (border.idInternacional == other->idInternacional)
                border.idInternacional = border.otherNode = 0;
    if (!b.EsOk()) return;
    for (TNodoMapaEx& border : a.borderNodes) {
        double distance2 = kSamePlace;
        int node = kNoNode;
        TCarretPunt onRoad;
        if (border.idInternacional ||
            !b.Localiza_Nodo_o_Carretera(a.GetNodoCoords(border.node), distance2, true, node, onRoad))
            continue;
        // The binary search needs b's border nodes sorted by node. A node of b at the same place
        // that isn't a border node gets no link.
        const auto twin = std::ranges::lower_bound(b.borderNodes, node, {}, &TNodoMapaEx::node);
        if (twin == b.borderNodes.end() || twin->node != node) continue;
        border.idInternacional = b.idInternacional, border.otherNode = node;
        twin->idInternacional = a.idInternacional, twin->otherNode = border.node;
    }
}

void Unifica_Mapas(const TStringNomFitx& linkFile, TMonitorProc& monitor) {
    const TDiccionarioZKV keys = ReadKeys(linkFile);
    const auto maps = [&](const char* prefix) {
        FileNames files;
        // Empty numbers are skipped and the later names move up, so names pair by position: linkA1
        // and linkA3 meet linkB1 and linkB2.
        for (int i = 1; i <= kMostPairs; i++)
            if (const DString name = keys[DString(prefix) << i]; name.strlen())
                files.push_back(BuscaUltimo(Inside(linkFile.npath(), keys["path"] << name)));
        return files;
    };
    const FileNames first = maps("linkA"), second = maps("linkB");
    if (first.size() != second.size())
        FailJob(PtrIdiomaDef->Fendrilo[23033]);  // "Each map of linkA needs one of linkB."
    // "The job names no maps to link (linkA1, linkB1)."
    if (first.empty()) FailJob(PtrIdiomaDef->Fendrilo[23032]);
    bool anyCrossing = false;
    // With |= each pair is linked, even after one has crossed. The job fails only if no pair did,
    // and by then the copies are in place.
    for (size_t i = 0; i < first.size(); i++) anyCrossing |= LinkPair(first[i], second[i], monitor);
    if (!anyCrossing)  // "No road of %s goes on in %s..."
        FailJob(WithNames(PtrIdiomaDef->Fendrilo[23049], first[0].nom_fitx_ext(), second[0].nom_fitx_ext()));
}
