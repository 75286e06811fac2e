// The road networks of a fast map.
#include "base/TRegistroUsuario.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "vectormaps/fast/MpvfFormat.h"
#include "vectormaps/fast/TMapaVectorialFast.h"
#include "vectormaps/roads/MapNetworks.h"

// Reads the networks' section of a fast map's file and answers questions that need both the cells
// and the networks. A road is found in the cells, and the id of its feature then leads into the
// fast network. Where routing throws, the answer is false, an infinite distance or a hint without
// the rest.
bool TMapaVectorialFast::HayInfoRed() const { return networks_->EsOk(); }

void TMapaVectorialFast::Cambia_Datums_Todo(int from, int to) { networks_->Cambia_Datums_Todo(from, to); }

// The section begins with its own length.
bool TMapaVectorialFast::ReadNetworks(DString& error, TMonitorProc* monitor, bool forIndex) {
    const long long start = file_.PosActual64();
    long long length = 0;
    file_ >> length;
    // The length counts its own eight bytes, so less than 8 means damage, and so does more than
    // the file holds from `start` on.
    if (length < int{sizeof length} || length > file_.FileSize64() - start) return Damaged(error);
    if (!forIndex) {
        for (const bool fast : {false, true}) networks_->GetRed(fast).codepage = codepage_;
        if (!networks_->Lee_Fitx(file_, true, datum, monitor, error)) return false;
        networks_->Set_idInternacional(internationalId, seriesId);
        networks_->GetRedFastTrack().hasRestrictions = version_ >= mpvf::WithIds;
    }
    // Goes to the end by the stored length, however much was read. With `forIndex` nothing behind
    // the length is read at all.
    return file_.Posicionate64(start + length) || Damaged(error);
}

bool TMapaVectorialFast::GetNetCategory(const TPuntoCoord& point, int& category) try {
    RoadHit hit;
    return NearestRoad(point, 0, -1, hit) &&
           networks_->GetRedFastTrack().GetNetCategory(hit.cell->content.features[hit.feature].IdPoly, point,
                                                       category);
} catch (const TXErrorRouting&) {
    return false;
}

double TMapaVectorialFast::DistanceToJunction(const TStringNomFitx& file, const TPuntoCoord& point) try {
    // A map of its own, opened for this one question and closed with it.
    TMapaVectorialFast map(nullptr);
    TPolilineaCoords border;
    DString ignored;
    uint8_t hasNetworks = 0;
    // Stays infinite when a step below fails or the file has no networks, and so does its root.
    double distance2 = HUGE_VAL;
    // The order counts: reading the layers brings the file to the byte that tells whether networks
    // follow, and ReadNetworks goes on from there.
    if (map.OpenFile(file, ignored, border) && map.version_ >= mpvf::WithLayers &&
        map.ReadLayers(ignored, nullptr, true) && (map.file_ >> hasNetworks, hasNetworks) &&
        map.ReadNetworks(ignored, nullptr, false)) {
        int node = kNoNode;
        TCarretPunt unused;
        map.networks_->GetRedFastTrack().Localiza_Nodo_o_Carretera(point, distance2, true, node, unused);
    }
    return std::sqrt(distance2);
} catch (const TXErrorRouting&) {
    return HUGE_VAL;
}

// ---- For the map's makers

void TMapaVectorialFast::AddRoadHint(const FoundFeature& road, DString& hint) try {
    const TPolilineaFast& feature = road.cell->content.features[road.feature];
    if (!EsModoProto() || feature.IdPoly == feature.kNoId) return;
    if (feature.Speed) hint << "  " << feature.Speed * feature.kKmhPerSpeed << "Km/h";
    TPolilineaCoords line;
    PolilineaFast_to_PolilineaCoord(road.cell->content, road.feature, line);
    if (DString code;
        line.puntos.Numero() && networks_->GetRedFastTrack().GetIdTMC(line.puntos[0], feature.IdPoly, code))
        hint << " tmc=" << code;
} catch (const TXErrorRouting&) {
}

void TMapaVectorialFast::PaintForbiddenTurns(IDCcoord& idc, const FoundFeature& road) {
    if (!EsModoProto()) return;
    TPolilineaCoords line;
    PolilineaFast_to_PolilineaCoord(road.cell->content, road.feature, line);
    // Without an id or any points there is no stretch to look up, and nothing is painted.
    if (line.id_origen >= 0 && line.puntos.Numero())
        networks_->GetRedFastTrack().Pinta_Maniobras_Tramo(idc, line.Vertices().front(),
                                                           line.Vertices().back(), line.id_origen);
}
