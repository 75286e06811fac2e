/*
 * Keeps the open tracks, lists them in the order the user chose, adds up their figures and takes
 * in tracks or lines dropped on the collection. The chosen order affects only what ObtenHijos_Adv
 * answers; the list itself keeps its own, which shows again when there is no sort field. Live
 * tracks, marked by en_vivo, lie in the same list and are counted, left out or removed by that
 * mark.
 */
#include "document/collections/TVecVuelos.h"

#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "document/folders/TManagerFilesMain.h"
#include "elements/SortElements.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "polylines/convert/Conversions.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/editing/TrackTools.h"

namespace {

// One row for each field that is a sum over the tracks: `of` gives one track's share. A new total
// needs only a new row, and Obten_Campos_Props then shows it too.
struct Total {
    TEnumCampo field;
    double (*of)(TVolGPS&);
};
constexpr Total kTotals[] = {
    {CAMPO_TracksNumberOfTracks, [](TVolGPS&) { return 1.0; }},
    {CAMPO_TracksNumberOfPoints, [](TVolGPS& t) -> double { return t.NumeroPuntos(); }},
    {CAMPO_TrackDistanceWithClimbs, [](TVolGPS& t) { return t.Recalculate(), t.Distancia_Total_xyz(); }},
    {CAMPO_TrackTotalClimb, [](TVolGPS& t) -> double { return t.Calcula_Ascension_Acumulada(-1, -1, true); }},
    {CAMPO_TrackTotalDescent,
     [](TVolGPS& t) -> double { return t.Calcula_Ascension_Acumulada(-1, -1, false); }},
};

// The order that the user chose last.
constexpr const char *kSection = "Tracks", *kSortKey = "Sorted_By";

}  // namespace

TVecVuelos::TVecVuelos(TElementoGPS* parent)
    : TCjtoVuelos(parent),
      folder(std::make_unique<TManagerFilesMain>(this, OBJ_Track)),
      sortField_(CAMPO_None) {
    nombre = "Tracks";
    folder->opciones_carga = "/mayrun";
    DString kept;
    Config->GetValorStr(kSection, kSortKey, kept);
    // Only the field is kept between runs, not the direction, so a descending order comes back
    // with direction 1.
    if (kept.strlen()) sortField_ = TEnumCampo(kept.atoi()), sortDirection_ = 1;
}

TVecVuelos::~TVecVuelos() = default;

// Tracks without points, without a valid start time or not recorded are passed over. Of two with
// the same start the first in the list wins; null if none qualifies.
TVolGPS* TVecVuelos::TrackMasAntiguo() {
    TVolGPS* oldest = nullptr;
    for (TVolGPS& track : list)
        if (track.NumeroPuntos() && track.Hora__Salida().Es_Valido() && IsRecorded(track) &&
            (!oldest || track.Hora__Salida() < oldest->Hora__Salida()))
            oldest = &track;
    return oldest;
}

TVolGPS* TVecVuelos::PrimerTrackVisible() {
    for (TVolGPS& track : list)
        if (IsShown(track)) return &track;
    return nullptr;
}

int TVecVuelos::Numero_Visibles() const {
    int count = 0;
    for (const TVolGPS& track : list) count += IsShown(track);
    return count;
}

int TVecVuelos::NumeroNoMovingMap() const {
    int count = 0;
    for (const TVolGPS& track : list) count += !track.en_vivo;
    return count;
}

void TVecVuelos::VaciaMovingMap() {
    // Backwards, since each removal moves the later tracks down and a forward loop would skip one.
    for (int i = Numero(); i-- > 0;)
        if (Existe(i) && list[i].en_vivo) list.Elimina(i);
}

// ---- In the data tree

void TVecVuelos::SortBy(TEnumCampo field, int direction, const TPuntoCoord*) {
    sortField_ = field;
    sortDirection_ = direction;
    Config->SetValorStr(kSection, kSortKey, DString() << int(field));
}

int TVecVuelos::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) {
    if (p && p->tipo != OBJ_Track && p->tipo != OBJ_None) return 0;
    // Sorted in a list of its own, so that neither the collection's order nor what the caller
    // already has in `children` is disturbed.
    VectorP<TElementoGPS> tracks(Numero(), 10, false);
    for (TVolGPS& track : list)
        if (!(p && p->withoutMovingMap && track.en_vivo)) tracks.Anyade(track);
    TPuntoCoord centre;
    // Sorting by distance needs a centre; when there is none, the tracks come in the collection's
    // order. Other fields are sorted without one.
    if (sortField_ != CAMPO_None && (sortField_ != CAMPO_WaypointDistance || GetCoordProximityCenter(centre)))
        Sort_VectorP_ElementosGPS(tracks, sortField_, sortDirection_, centre.Rellenado() ? &centre : nullptr);
    for (TElementoGPS& track : tracks) children.Anyade(track);
    return children.Numero();
}

// Moving a track by hand makes sense only without a sort field, as the sorting would put it back
// in its place.
bool TVecVuelos::Desplaza_Orden_hijo(TElementoGPS* child, int step) {
    return sortField_ == CAMPO_None && TCjtoVuelos::Desplaza_Orden_hijo(child, step);
}

TDibIG* TVecVuelos::GetIcon(int& index, TStringNomFitx& file) {
    constexpr int kTracksIcon = 28;
    index = kTracksIcon;
    file = "";
    return nullptr;
}

bool TVecVuelos::Busca_Elemento_GPS(const TElementoGPS& e) const {
    return folder->Busca_Elemento_GPS(e) || TCjtoVuelos::Busca_Elemento_GPS(e);
}

// Layers and flights of the log book are taken only as a copy, because Inserta_Hijo makes a new
// track of a line and deletes the one it was given.
bool TVecVuelos::Aceptas_Drag(TElementoGPS& e, bool copy) {
    switch (e.Tipo()) {
        case OBJ_Track:
        case OBJ_Route:
            return true;
        case OBJ_Layer:
        case OBJ_LogBookFlight:
            return copy;
        case OBJ_TrackSection:
            return copy && !Registro.EsVarnoGPS_Ulsen();
        default:
            return false;
    }
}

bool TVecVuelos::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString&) {
    if (p.copia) return false;
    if (auto* track = dynamic_cast<TVolGPS*>(&child)) {
        Anyade_Trk(*track, std::min(p.pos, Numero()));
        if (!track->nombre.strlen()) track->SetNewNameEditing();  // else a log-out would lose it
        return true;
    }
    // From here on the line is owned and is deleted at the end. If the child is no line, nothing
    // has been taken over and the caller still has it.
    const std::unique_ptr<TPolilineaCoords> line(dynamic_cast<TPolilineaCoords*>(&child));
    if (!line) return false;
    auto* track = new TVolGPS(this);
    Anyade_Trk(*track);
    Exportar_Polilinea_a_Track(*line, nullptr, *track, false, true);
    if (!track->nombre.strlen()) track->SetNewNameEditing();
    track->TeModifique();
    // Tells the caller which element came of it, as it isn't the one that was dropped.
    p.copied = track;
    return true;
}

void TVecVuelos::Obten_Campos_Props(TCampos& fields) {
    // The descent isn't listed among the properties, but Retorna_Val_Campo_Global2 still answers
    // it when asked.
    for (const Total& total : kTotals)
        if (total.field != CAMPO_TrackTotalDescent) fields.Anyade(total.field);
}

bool TVecVuelos::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    value.texto = "";
    value.valor = 0;
    // Fields outside the table go to MemoryField. For the others the shares are added up, so
    // climbs of 300 and 200 give 500, and the sum is made into text only at the end; without
    // tracks it is 0.
    const Total* total = std::ranges::find(kTotals, field, &Total::field);
    if (total == std::end(kTotals)) return MemoryField(field, value, p);
    for (TVolGPS& track : list) value.valor += total->of(track);
    Prepara_String_Campo(field, value, p);
    return true;
}

int TVecVuelos::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    if (WantsNoMenu(flags)) return 0;
    for (const TComandasVarnoGPS command :
         {CMD_OpenTracks, CMD_CloseAllTracks, CMD_NewTrack, CMD_Graphs, CMD_JoinTracks, CMD_ListOfTracks,
          CMD_Properties, CMD_SecondLineOfNames, CMD_Separator})
        menu.Anyade_Comanda(command);
    AddRecentFiles(menu, "T");
    return 1;
}

bool TVecVuelos::SetMenuRaro(TVectorComandas& menu, const DString& title, const DString& options,
                             bool submenu) const {
    // Only the "+sortby" option is handled here, with a submenu of the orders; other menus are
    // left to the base class.
    if (options.strstr("+sortby") < 0) return TElementoGPS::SetMenuRaro(menu, title, options, submenu);
    TVectorComandas orders(title, 0);
    TVolGPS::Anyade_Submenu_OrderBy(orders);
    menu.Anyade(orders, submenu);
    return true;
}
