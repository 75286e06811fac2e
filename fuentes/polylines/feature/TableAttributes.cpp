/*
 * Carries the columns of a feature's table row over to the feature itself. Lee_Atributos_DBF runs
 * the helpers in turn: look, layer, one-way sense, name with its details, and road record. The
 * look, layer and one-way columns change the feature only where the row has them. The road record
 * is built apart and stored only when the row says something of a road, so plain lines and areas
 * get none.
 */
#include "drawing/symbols/TCacheBMP.h"
#include "formats/dbf/TDatosShapeDBF.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "polylines/layers/TCapasPolilineas.h"

namespace {

void ReadLook(TPolilineaCoords& feature, const TDatosShapeDBF& row) {
    if (TColorIG colour; row.GetColor(colour, 0)) feature.Act_AttrLines().color_relleno = colour;
    if (TColorIG colour; row.GetColor(colour, 1)) feature.Act_AttrLines().color = colour;
    if (DString icon; row.GetIconS(icon))
        feature.Act_AttrLines().icono = CacheBMP->Carga_DIB_searching(icon.c_str());
    if (float base, top; row.GetElevation(base, top)) {
        // Act_AttrLines makes the record when it is missing, so the next line can go through
        // attr_lines directly; in the other order that pointer could be null.
        feature.Act_AttrLines().altura = base;
        feature.attr_lines->altura_techo = top;
    }
}

// An id wins over a name. The name counts only when `layers` was given, and is then found there or
// added; with neither, capa_id stays.
void ReadLayer(TPolilineaCoords& feature, const TDatosShapeDBF& row, TCapasPolilineas* layers) {
    if (int id, other = 0; row.GetLayer(id, other))
        feature.capa_id = id;
    else if (DString name; layers && row.GetLayerName(name))
        feature.capa_id = layers->BuscaId_o_Anyade(name);
}

bool ReadAddresses(TExtRoutingInfo& road, const TDatosShapeDBF& row) {
    short leftArea = 0, rightArea = 0;
    const bool any = row.GetGeocodeNumbers(road.left_start_adress, road.left_end_adress,
                                           road.right_start_adress, road.right_end_adress, leftArea,
                                           rightArea, road.left_postcode, road.right_postcode);
    road.left_area_id = leftArea;
    road.right_area_id = rightArea;
    return any;
}

// False: the row says nothing of a road.
bool ReadRoad(TExtRoutingInfo& road, const TDatosShapeDBF& row) {
    using Road = TExtRoutingInfo;
    bool any = ReadAddresses(road, row);
    // Joined with |= and not ||, so that each column is read even when an earlier one was found.
    any |= row.GetPolyId(road.id);
    any |= row.GetIdTMC(road.tmc);

    int bans[4] = {};
    any |= row.GetRestrictions(bans);
    road.start_restrict_1 = bans[0], road.start_restrict_2 = bans[1];
    road.end_restrict_1 = bans[2], road.end_restrict_2 = bans[3];

    // Category, bans and area ids start afresh with each row, whereas the speeds keep what `road`
    // came with unless the row has them.
    road.net_category = Road::kNoCategory;
    if (short category; row.GetNetworkCategory(category)) road.net_category = int8_t(category), any = true;
    if (int speed; row.GetRoutingSpeed(speed)) road.speed = uint8_t(speed), any = true;
    if (int limit; row.GetSpeedLimit(limit)) road.speed_limit = uint8_t(limit), any = true;
    if (bool roundabout, ramp, noTrucks, tunnel, toll;
        row.GetRoutingBits(roundabout, ramp, noTrucks, tunnel, toll)) {
        road.flags = uint8_t(noTrucks * Road::NoTrucks | ramp * Road::Ramp | roundabout * Road::Roundabout |
                             tunnel * Road::Tunnel | toll * Road::Toll);
        // Five false bits don't make a road, though a category or speed of 0 does.
        any |= road.flags != 0;
    }
    return any;
}

// "|telephone|description|address", up to the last part that the row has.
DString Details(const TDatosShapeDBF& row) {
    std::array<DString, 3> parts;
    DString& telephone = parts[0];
    row.GetTelNum(telephone);
    row.GetDescription(parts[1]);
    row.GetUrl(parts[2]);
    // A single hyphen right after the first character gets a zero in front: "5-123" becomes
    // "05-123".
    if (telephone.Cuenta_Caracter('-') == 1 && telephone.strchr('-') == 1) telephone.Inserta("0", 0);

    DString details, skipped;
    // Empty parts wait in `skipped` until a later part needs them to keep its place: with only a
    // description "Bar" the result is "| |Bar", and empty parts at the end are dropped.
    for (const DString& part : parts) {
        if (part.strlen())
            details << std::exchange(skipped, {}) << '|' << part;
        else
            skipped << "| ";
    }
    return details;
}

}  // namespace

void TPolilineaCoords::Lee_Atributos_DBF(TCapasPolilineas* layers) {
    if (!datos_dbf) return;
    const TDatosShapeDBF& row = *datos_dbf;
    ReadLook(*this, row);
    ReadLayer(*this, row, layers);
    if (int oneWay; row.GetOneWay(oneWay)) sentido = int8_t(oneWay);

    DString name, prefix, suffix, shortName, number;
    row.GetName(name, prefix, suffix, shortName, number);
    if (number.strlen() && (!name.strlen() || (!prefix.strlen() && !suffix.strlen()))) {
        name.AddCommaSical(" ");
        name << number;
    }
    const DString details = Details(row);
    const int formerDetails = nombre.strchr('|');
    // Without a name in the row the former one stays. It is cut at its first '|' only when new
    // details will follow: "Inn|555" with "|600" becomes "Inn|600", and with no details it stays
    // whole.
    if (!name.strlen())
        name = details.strlen() && formerDetails >= 0 ? nombre.SubString(0, formerDetails) : DString(nombre);
    nombre = name << details;

    if (TExtRoutingInfo road = ext_routing ? *ext_routing : TExtRoutingInfo(); ReadRoad(road, row)) {
        road.prefix_len = uint8_t(prefix.strlen());
        road.suffix_len = uint8_t(suffix.strlen());
        RoutingInfo() = std::move(road);
    }
}
