// Addresses on a map that is held in memory: the names of its features, and its address index if it has one.
#include "files/TFicheroZKV.h"
#include "files/Warning_VarnoGPS.h"
#include "geo/positions/Distances.h"
#include "geocoding/TGeoCode.h"
#include "geocoding/index/TIndiceGeoCodesMPVF.h"
#include "polylines/set/ShownFilter.h"
#include "routing/network/TRedesMapa.h"
#include "vectormaps/zones/TZonaMapa.h"

namespace {

// The nearest line or point with a name, where a road wins over all else; null: there is none within the
// radius. `found` holds what is asked for, and then where that one is nearest.
TPolilineaCoords* NearestNamed(TCjtoPolilineasCoords& features, const TPuntoCoord& point, double radius,
                               float scale, TDatosBuscarPunto& found) {
    constexpr double kUsualRadius = 100;  // metres
    if (radius <= 0) radius = kUsualRadius;
    ShownFilter filter(features, scale);
    TPolilineaCoords* nearest = nullptr;
    std::pair best(true, HUGE_VAL);  // it is no road, and how far it is
    const TDatosBuscarPunto asked = found;
    for (TPolilineaCoords* feature : features.lineas.Touching(BoxAround(point, radius))) {
        if (feature->IsArea() || !feature->nombre.strlen() || !filter.Shows(*feature)) continue;
        TDatosBuscarPunto search = asked;
        search.dist_max = float(radius);
        if (!feature->Localiza_Punto_Polilinea(point, search)) continue;
        const bool isRoad = feature->tipo != POLIL__PUNTO && feature->capa && feature->capa->clase_ruta;
        const std::pair rank(!isRoad, Distancia(point, search.punto));
        if (rank < best) best = rank, nearest = feature, found = search;
    }
    return nearest;
}

}  // namespace

// An index that can't be read leaves a map without one.
void TZonaMapa::ReadAddressIndex(TFicheroZKV& file, const TStringNomFitx& name) {
    constexpr int kWarningNumber = 12001;
    bool present = false;
    int size = 0;
    if (file >> present; !present) return;
    file >> size;
    TRedesMapa* networks = GetRedesMapa();
    auto index = std::make_unique<TIndiceGeoCodesMPVF>(networks ? &networks->GetRed(false) : nullptr, 0,
                                                       name.nom_fitx_ext());
    if (DString reason; index->ReadAtOnce(file, size, reason))
        addressIndex = std::move(index);
    else
        Warning_VarnoGPS(kWarningNumber, DString("Error reading Geocode Index ") << name << ": " << reason,
                         1);
}

bool TZonaMapa::WriteAddressIndex(TFicheroZKV& file, DString& error) try {
    file << (addressIndex != nullptr);
    if (!addressIndex) return true;
    const long long start = (file << 0).PosActual64();
    addressIndex->Guarda_Fitx(file);
    const long long end = file.PosActual64();
    file.Posicionate64(start - sizeof(int));
    return (file << int(end - start)).Posicionate64(end);
} catch (const std::runtime_error& failure) {
    error = failure.what();
    return false;
}

bool TZonaMapa::Coords_a_Geocode(const TPuntoCoord& asked, double radius, TGeoCode& address, int mode,
                                 unsigned short projection, float scale, float) {
    const TPuntoCoord point = asked;  // which may be the address's own
    TDatosBuscarPunto search;
    search.proyeccion =
        projection ? projection : static_cast<unsigned short>(Proyeccion_Display().GetHandle());
    search.flags =
        TDatosBuscarPunto::Segments | TDatosBuscarPunto::Vertices | TDatosBuscarPunto::WantPosition;
    TPolilineaCoords* const nearest = NearestNamed(features, point, radius, scale, search);
    const bool onLine = nearest != nullptr;
    long long index = -1;
    if (!onLine && !features.Localiza_Interior_Poligono(point, index)) return false;

    TPolilineaCoords& feature = onLine ? *nearest : features[int(index)];
    TGeoCode found;
    if (feature.nombre.strlen()) feature.Nom__Elemento(found.street);  // else it tells the kind: "Line"
    found.source = nombre.nom_fitx_ext();
    found.segment_id = feature.id_origen;
    found.position = onLine && search.punto.Rellenado() ? search.punto : point;
    if (onLine) found.name = feature.nombre;
    if (double metres;
        onLine && feature.KilometrePostAt(search.idx_punto >= 0 ? search.idx_punto : search.idx_segmento,
                                          found.pk, metres))
        found.pk_metres = float(metres);
    const bool inArea =
        mode & REVERSE_WithArea && addressIndex && addressIndex->Coord_a_Geocode(point, found);
    if (!found.street.strlen() && !inArea) return false;
    address.Vacia();
    address = found;
    return true;
}

// Without an index, only the kilometre posts of its roads can be found.
int TZonaMapa::Geocode_a_Coords(const TGeoCode& address, VectorP<TGeoCode>& results, int flags, int limit,
                                DString& next, const TPuntoCoord& reference) {
    if (addressIndex) return addressIndex->Geocode_a_Coords(address, results, flags, limit, next, reference);
    if (!address.street.strlen() || address.pk < 0) return 0;
    auto result = std::make_unique<TGeoCode>(address);
    for (TPolilineaCoords& road : features.lineas)
        if (address.street == road.nombre && road.Get_Coords_Pk(address.pk, result->position))
            return results.Anyade(result.release()), 1;
    return 0;
}
