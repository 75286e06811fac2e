// The controller as the root of the data tree.
#include <algorithm>

#include "base/TRegistroUsuario.h"
#include "base/threads/TThreadZKV.h"
#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/TLoadedElements.h"
#include "document/collections/TVecBalizas.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "elements/lifetime/RefElemento.h"
#include "elements/lifetime/TTablaLinksElemGPS.h"
#include "geo/datums/TListaDatums.h"
#include "geo/positions/Distances.h"
#include "geocoding/TGeoCode.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "navigation/fleet/TControlFlota.h"
#include "navigation/mobile/TDatosMovilMovingMap.h"
#include "polylines/layers/TCapasPolilineasGlobal.h"
#include "settings/TConfig.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/ViewPainter.h"
#include "view/commands/DeviceCommands.h"
#include "waypoints/TBalizas.h"

namespace {

// The order is that of the indices of ElemN, and the length is what Numero returns.
constexpr TTipoObjetoGPS kSubObjects[] = {OBJ_MapSet, OBJ_TrackSet, OBJ_WaypointSet, OBJ_RouteSet};
constexpr int kOnlyPaste = 4;
constexpr float kNoGround = -20000, kLeastSpeedLimit = 0.1f;

// The fields whose text is final. False: it is another one.
bool TextField(TVisor_VarnoGPS& view, TEnumCampo field, TValCampo& value) {
    const ViewPainter& painter = view.Tool<ViewPainter>();
    const TPuntoCoord& mouse = view.Datos().raton;
    const auto datumName = [](int datum) {
        // A number that isn't in the list gives an empty name.
        return Datums->Existe(datum) ? DString((*Datums)[datum]->nombre) : "";
    };
    vector3D pixel;
    switch (int(field)) {
        case CAMPO_MouseCoordinates:
            // While a map is calibrated the position is shown in its pixels, with y turned round:
            // -250 reads 250. If that conversion fails, the coordinates are shown instead. Without
            // either the text stays empty, and the field still counts as answered.
            if (view.idc.calibrating && view.idc.Coord_a_Proy(mouse, pixel))
                value.texto << TruncInt(pixel.x) << " , " << TruncInt(-pixel.y);
            else if (mouse.Rellenado())
                mouse.Coord_a_String(value.texto);
            return true;
        case CAMPO_MapListMemory:
            // Whole megabytes, rounded down: 1,999,999 bytes read 1 MB.
            value.texto << int(view.Datos().Mapas().Memoria_Total_Usada() / 1'000'000) << " MB";
            return true;
        case CAMPO_View3DFramesPerSecond:
            value.valor = painter.FramesPerSecond();
            // The value keeps its fraction while the text loses it: 59.9 reads "59 f/s".
            value.texto << int(value.valor) << " f/s";
            return true;
        case CAMPO_View3DMsFrame:
            value.texto << int(value.valor = painter.lastPaintMs);
            return true;
        case CAMPO_ProgramVersion:
            Registro.GetStrVersion(value.texto);
            return true;
        case CAMPO_ProgramPlugIns:
            value.texto = ListaMapasPlugIn->Descripcion();
            value.texto.Saca_Returns_AntesDespues();
            // The returns around the text have to go first, or one of them would be cut instead of
            // the comma. A text of one character or none is left alone.
            if (const int end = value.texto.strlen() - 1; end > 0)
                value.texto.Elimina(end);  // the last comma
            return true;
        case CAMPO_ProgramDatumOfDisplay:
            value.texto = datumName(Config->Coordenadas.DatumDisplay);
            return true;
        case CAMPO_ProgramDatumOfFiles:
            value.texto = datumName(Config->Coordenadas.Datum);
            return true;
    }
    return false;
}

// What the maps know of the place under the mouse.
TGeoCode AddressAtMouse(TVisor_VarnoGPS& view) {
    constexpr int kReachPixels = 3;
    // The reach grows with the scale, so it stays at three pixels on the screen: at 5 per pixel it
    // is 15. If the mouse has no coordinates, the address comes back as constructed.
    const float scale = float(view.idc.EscalaMpix());
    TGeoCode address;
    if (view.Datos().raton.Rellenado())
        view.Datos().Coords_a_Geocode(view.Datos().raton, kReachPixels * scale, address, 0,
                                      uint16_t(view.idc.hProyeccion()), scale);
    return address;
}

bool CameraField(const IDC_VarnoGPS& camera, TEnumCampo field, double& number) {
    switch (int(field)) {
        case CAMPO_View3DTurn:
            // The comma stores the number and then returns true. The turn is the camera's bearing
            // with its sign reversed, as in GetCurrentBearing.
            return number = Normaliza_AnguloRad(-camera.Rumbo()), true;
        case CAMPO_View3DTilt:
            return number = camera.AnguloX(), true;
        case CAMPO_View3DEyeHeight:
            return number = camera.eye.z, true;
        case CAMPO_View3DDistanceToTarget:
            return number = camera.eye_distance, true;
    }
    return false;
}

}  // namespace

// Adds to what the vector already holds and returns how many were added, not its new length. These
// children are other ones than those of Numero and ElemN.
int TVisor_VarnoGPS::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    const int before = children.Numero();
    children.Anyade(&Datos().Loaded());
    // Either collection may be missing, and is then left out.
    for (const TTipoObjetoGPS kind : {OBJ_Devices, OBJ_Remote})
        if (TElementoGPS* node = Datos().Collection(kind)) children.Anyade(node);
    if (EsModoProto()) children.Anyade(ListaMapasPlugIn), children.Anyade(&CapasGlobal);
    return children.Numero() - before;
}

int TVisor_VarnoGPS::Numero() const { return int(std::size(kSubObjects)); }

TElementoGPS* TVisor_VarnoGPS::ElemN(int i) {
    // Null for an index out of range, and also if the document has no such collection.
    return i >= 0 && i < Numero() ? Datos().Collection(kSubObjects[i]) : nullptr;
}

void TVisor_VarnoGPS::Obten_Campos_Props(TCampos& fields) {
    fields.Anyade(CAMPO_ProgramVersion);
    fields.Anyade(CAMPO_ProgramPlugIns);
}

// Tries the texts that are final first, then the address, then the numbers known here, and leaves
// the rest to the document. Numbers get their text from Prepara_String_Campo at the end.
bool TVisor_VarnoGPS::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    // Reset first, since several paths return without writing a text or a number.
    value.texto = "";
    value.valor = 0;
    // The helpers below use Datos(), so nothing can be answered without a document.
    if (!DatosC) return false;
    if (TextField(*this, field, value)) return true;
    if (field == CAMPO_Address) return AddressAtMouse(*this).A_StrTot(value.texto), true;
    if (field == CAMPO_NavHighestSpeedAllowed) {
        // A limit under 0.1 counts as none: the text stays empty, but the field is answered.
        if ((value.valor = AddressAtMouse(*this).speed_limit) < kLeastSpeedLimit) return true;
    } else if (field == CAMPO_GroundAltitudeUnderCursor) {
        const bool known = !idc.calibrating && Datos().raton.Rellenado();
        // The same -20000 is handed over as the value for unknown ground and tested below, so the
        // two must stay equal. The text is then "?", while the number remains -20000.
        value.valor = known ? Datos().Altura_Suelo(Datos().raton, false, kNoGround) : kNoGround;
        if (value.valor <= kNoGround) return value.texto = "?", true;
    } else if (!CameraField(idc, field, value.valor)) {
        return Datos().Retorna_Val_Campo_Global2(field, value, p);
    }
    // Reached by the speed limit, the known ground altitude and the four camera fields.
    Prepara_String_Campo(field, value, p);
    return true;
}

int TVisor_VarnoGPS::PuedeCopiarCortarPegarBorrar() { return kOnlyPaste; }

// Each kind goes to its collection; a waypoint into the file that gets new ones.
bool TVisor_VarnoGPS::CopyObjectToDevice(TElementoGPS& e, TElementoGPS& device) {
    return CopyToDevice(*this, e, device);
}

bool TVisor_VarnoGPS::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) {
    // Copies are refused here, with no text in `error`.
    if (p.copia) return false;
    if (child.Tipo() != OBJ_Waypoint) return Datos().Anyade_Objeto(&child, error);
    TVecBalizas& files = Datos().Balizas();
    // The active file is looked for only when there are several. With one or none, or if no active
    // one is found, the collection itself takes the waypoint.
    TBalizas* const file = files.Numero() > 1 ? files.Abre_Baliza_Active() : nullptr;
    return file ? file->Inserta_Hijo(child, p, error) : files.Inserta_Hijo(child, p, error);
}

// Elements of the plug-in list don't belong to the document, so they are looked up separately,
// even when there is no document.
bool TVisor_VarnoGPS::Busca_Elemento_GPS(const TElementoGPS& e) const {
    return (DatosC && Datos().Verifica_Objeto(&e)) || ListaMapasPlugIn->Busca_Elemento_GPS(e);
}

TElementoGPS* TVisor_VarnoGPS::Busca_Elemento_GPS_nom(const TStringNomFitx& name) {
    return Datos().Busca_Elemento_GPS_nom(name);
}

bool TVisor_VarnoGPS::IsActiveElem(const TElementoGPS& e) const { return Datos().Balizas().IsActiveElem(e); }

// Polylines can be changed only in the state of editing a vector map. Null counts as not
// read-only.
bool TVisor_VarnoGPS::IsReadOnlyElement(const TElementoGPS* e) const {
    return e && e->Tipo() == OBJ_Polyline && Estado() != VIEW_EditingVectorMap;
}

GroundHeights* TVisor_VarnoGPS::Ground() const { return DatosC ? DatosC->ground : nullptr; }

// The followed element comes first, then the selected mobile if it is active and has a position,
// then the centre of the view. False means that even the centre has no coordinates.
bool TVisor_VarnoGPS::GetCoordProximityCenter(TPuntoCoord& p) {
    const TPuntoCoord* const followed = Datos().cameraAnchor ? Datos().cameraAnchor->CoordPtr(-1) : nullptr;
    if (followed) return p = *followed, true;
    auto* const selected = Datos().Flota().MovilSeleccionado();  // another one may be all that has a place
    if (selected && selected->EsActivo() && selected->Posicion_Ok()) return p = selected->Ultimo(), true;
    p = idc.GetCoordCenter();
    return p.Rellenado();
}

// An active selected mobile gives its own bearing, otherwise the view's turn is taken, so there is
// always an answer.
bool TVisor_VarnoGPS::GetCurrentBearing(float& bearing) {
    if (const auto* mobile = Datos().Flota().MovilSeleccionado(); mobile && mobile->EsActivo())
        return bearing = mobile->Rumbo_Real, true;
    bearing = float(Normaliza_AnguloRad(-idc.Rumbo()));
    return true;
}

void TVisor_VarnoGPS::Destroying(TElementoGPS* e) {
    // References are cancelled only on the main thread, and not while the view itself is being
    // destroyed or has no document.
    if (!destroying_ && DatosC && TThreadZKV::InMainThreadNow()) Cancela_Referencias_A(e, false);
}

bool TVisor_VarnoGPS::DeleteElement(TElementoGPS* e, int) {
    // On another thread the work is posted, and false means not deleted yet. Only the pointer
    // travels along, so the element may be gone when its turn comes; the check below deals with
    // that.
    if (!TThreadZKV::InMainThreadNow()) {
        Post([this, e] { DeleteElement(e, 0); });
        return false;
    }
    // Must come before e->Tipo(), since the pointer may be stale. An element that is already gone
    // counts as deleted.
    if (!Verifica_Objeto(e)) return true;
    return e->Tipo() != OBJ_Polyline && CloseFile(*e);  // a feature is deleted by its set
}

// Without a proxy this only returns the element or opens the file. With one it also brings the
// element into view, links it to the proxy, announces the change and selects it.
TElementoGPS* TVisor_VarnoGPS::LoadElement(TStringNomFitx& name, TElementoGPS* e, const char* options,
                                           TElementoGPS* proxy) {
    if (!proxy) return e ? e : Abre_Archivo(name, nullptr, options, OPEN_MakeVisible);
    constexpr float kSmallestShown = 100;  // metres
    const RefElemento asker = proxy;       // it may go while the file is read
    // An element that is already loaded is only zoomed to. Otherwise the file is opened with one
    // more option after the caller's, where null options count as empty.
    if (e)
        Zoom_To_it(e, -1, kSmallestShown, false, false);
    else
        e = Abre_Archivo(name, nullptr, DString(options ? options : "") << " /noDatosModif",
                         OPEN_MakeVisible);
    if (!e) return nullptr;
    // If the proxy went while the file was read, the map index's entry of that name is linked in
    // its place.
    TTablaLinksElemGPS::Linka(
        asker ? asker : RefElemento(Datos().Mapas().mapIndex->BuscaChartDemNom(e->nombre)), e);
    // Announced only after the link exists, and before the element is selected.
    Modificado_Objetos(false, e, DM_Replaced);
    SetObjetoSeleccionado(e, -1, true);
    return e;
}
