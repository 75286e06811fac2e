// The route as an element: copies, children, fields and menus.
#include "waypoints/routes/TRuta.h"

#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TCamposXML.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/NamesToSave.h"
#include "files/translations/TIdiomaDef.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "settings/TConfig.h"
#include "waypoints/WaypointTools.h"
#include "waypoints/files/WaypointLines.h"

namespace {

// Lets a route act as an element of the program: it is copied, named, listed, dragged, shown in
// fields and given menus here. For a field of the whole route, RouteNumber turns the field into a
// number from the measuring methods, and LacksAltitudes decides whether a dash is shown instead.
// Edits of the fields end in TeModifique, which asks for new ground heights, names a nameless
// route and sees to the FAI triangle. A route with a planned way differs in many places: its
// children are the instructions, its times come from that way, and its properties are a list of
// their own.
constexpr int kTreeIcon = 5;
constexpr int kLastSilentCode = 1, kCodeWithoutInstruction = 2000, kRoundaboutExit = 504, kStopReached = 1700;
constexpr float kFaiEndRadius = 2500, kFaiTurnRadius = 400;
// Get_Lista_Campo uses a mode as the index here, so the order must follow the values of NoFai and
// FaiTriangle.
constexpr const char* kFaiModes[] = {"No FAI route", "FAI Triangle"};

constexpr TEnumCampo kAltitudeFigures[] = {CAMPO_TrackHighestAltitude, CAMPO_TrackLowestAltitude,
                                           CAMPO_TrackAltitudeFromStartToEnd, CAMPO_TrackAltitudeRange,
                                           CAMPO_TrackTotalClimb};

bool LacksAltitudes(const TRuta& route, TEnumCampo field) {
    if (!std::ranges::count(kAltitudeFigures, field)) return false;
    // Only the two ends matter for this figure. An empty route goes on to the count below and
    // lacks it.
    if (field == CAMPO_TrackAltitudeFromStartToEnd && route.Numero())
        return !route[0].HasAltitude() || !route[route.Numero() - 1].HasAltitude();
    int known = 0;
    for (const TBaliza& waypoint : route) known += waypoint.HasAltitude();
    // A climb needs every altitude, and at least two waypoints, because a gap could hide a part of
    // it. With 3 of 4 known the climb is lacking, while range, highest and lowest are not.
    if (field == CAMPO_TrackTotalClimb) return known < std::max(route.Numero(), 2);
    return known < (field == CAMPO_TrackAltitudeRange ? 2 : 1);
}

void AddFields(TCampos& fields, std::initializer_list<TEnumCampo> some) {
    for (TEnumCampo field : some) fields.Anyade(field);
}

// An empty result sends the caller on to the fields of the base class. The altitude figures are
// plain numbers, 0 without data, so only LacksAltitudes tells whether they mean anything.
std::optional<double> RouteNumber(TRuta& route, TEnumCampo field) {
    const int last = route.Numero() - 1;
    switch (field) {
        case CAMPO_TrackHighestAltitude:
            return route.Altura_Max();
        case CAMPO_TrackLowestAltitude:
            return route.Altura_Min();
        case CAMPO_TrackAltitudeFromStartToEnd:
            return last > 0 && !LacksAltitudes(route, field) ? route[last].Coord.alt - route[0].Coord.alt : 0;
        case CAMPO_TrackAltitudeRange:
            return route.Altura_Max() - route.Altura_Min();
        case CAMPO_TrackTotalClimb:
            return LacksAltitudes(route, field) ? 0 : route.Ascension_Acumulada();
        case CAMPO_RouteLength:
            return route.Distancia_Total();
        case CAMPO_RouteArea:
            return route.Area();
        case CAMPO_RouteColour:
            return route.color.color;
        case CAMPO_RouteWidthPixels:
            return route.width;
        case CAMPO_RouteWidthOnGround:
            return route.widthMetres;
        case CAMPO_RouteFaiDistance:
            return route.Distancia_Triangilo_Fai_Restando();
        case CAMPO_WaypointsCount:
            return route.Numero();
        case CAMPO_ElementMemoryInUse:
            return double(route.MemoriaUsada());
        default:
            return {};
    }
}

double GlideRatio(const TRuta& route, int i) {
    if (!i || !route[i].HasAltitude() || !route[i - 1].HasAltitude()) return 0;
    // Whole metres, with a sign: 2000 metres from an altitude of 500 down to 400 give -20. A
    // difference of 1 metre or none gives 0, since the ratio would be huge or a division by zero.
    const int climb = int(route[i].Coord.alt) - int(route[i - 1].Coord.alt);
    return std::abs(climb) > 1 ? route.Distancia_entre_wpt(i - 1, i) / climb : 0;
}

// True tells SetMenuPopup that the menu is complete. When several flags are set, the first one
// tested wins.
bool AddShortMenu(TVectorComandas& menu, unsigned flags) {
    if (flags & CME_OnlyElement2) {
        AddCommands(menu, {CMD_Properties});
    } else if (flags & CME_OnlyElement) {
        AddCommands(menu, {CMD_NavigateThisRoute, CMD_ZoomToThisPoint});
    } else if (flags & MenuOfListRow) {
        menu.Anyade_Comanda(CMD_PropertiesOfRoute, flags & CME_Tree);
        menu.Anyade_Comanda(CMD_NavigateThisRoute);
    } else if (flags & MenuOfNewItems) {
        AddCommands(menu, {CMD_NewRoute, CMD_NewWaypoint, CMD_ZoomToThisPoint});
    } else {
        return false;
    }
    return true;
}

}  // namespace

TRuta::TRuta(TElementoGPS* parent) : TTrackRutaBase(OBJ_Route, parent) {
    kind = TB_TrackOrRoute;
    color = Config->Colores.Rutas.GetValor();
    bits.visible = bits.nuevo = true;
}

TRuta::~TRuta() { ClearWaypoints(); }

TRuta& TRuta::operator=(const TRuta& other) {
    if (this == &other) return *this;
    CopyContents(other);
    nombre = other.nombre;
    color = other.color;
    route_flag = other.route_flag;
    number = other.number;
    width = other.width;
    widthMetres = other.widthMetres;
    faiMode = other.faiMode;
    contestTriangle = other.contestTriangle;
    readFromOzi = other.readFromOzi;
    declarationTime = other.declarationTime;
    taskId = other.taskId;
    // The planned way is cloned so that the two routes don't share one object.
    roadPath = other.roadPath ? other.roadPath->Clone() : nullptr;
    rememberedStart_ = other.rememberedStart_;
    Reset_WptOverRoute();
    // This comes after the name was copied, because TeModifique gives a route that is still
    // nameless a new name.
    if (other.Modificado()) TeModifique();
    return *this;
}

bool TRuta::Clonate(TParamsClonate& p) const {
    // The type is checked before the cast, which itself checks nothing.
    if (p.tipo != OBJ_Route) return false;
    auto& copy = *static_cast<TRuta*>(p.destino);
    copy = *this;
    // With all set, the copy becomes a changed route in its own right; otherwise it takes over
    // whether it is a file, new and visible.
    if (p.all) return copy.TeModifique(), true;
    copy.isFile = isFile;
    copy.bits.nuevo = bits.nuevo;
    copy.bits.visible = bits.visible;
    return true;
}

void TRuta::Swap(TRuta& other) {
    TBalizasBase::Swap(other);
    roadPath.swap(other.roadPath);
    // Both routes have other waypoints now, so both are reset.
    for (TRuta* route : {this, &other}) route->Reset_WptOverRoute();
}

void TRuta::Vacia() {
    TTrackRutaBase::Vacia();
    // The planned way is matched to the waypoints by index, so it can't outlive them.
    roadPath.reset();
}

void TRuta::TeModifique(TeModifiqueParam* p) {
    TTrackRutaBase::TeModifique(p);
    // The value 1 is due at once: ApoyaSuelo compares it with a tick count that has already passed
    // it, and then fetches the heights anew.
    groundDue = 1;
    if (!nombre.strlen() && padre) Set_Default_New_Name();  // what is only computed takes no number
    CloseFaiTriangle();
}

// A route under the navigation name never counts as modified, whatever was done to it. The stored
// name must therefore stay as it is; Nom__Elemento translates only the text shown.
bool TRuta::Modificado() const { return !(nombre == kNavigationName) && TTrackRutaBase::Modificado(); }

void TRuta::Nom__Elemento(DString& text) {
    TTrackRutaBase::Nom__Elemento(text);
    const bool endsAtStop = Numero() && (*this)[Numero() - 1].Codigo == kStopReached;
    // "Route to the next waypoint", "Route to the destination"
    if (text == kNavigationName) text = PtrIdiomaDef->Rutas[endsAtStop ? 20325 : 20323];
    if (text == kItineraryName) text = PtrIdiomaDef->Rutas[20324];  // "Itinerary"
}

void TRuta::Set_Default_New_Name() {
    TStringNomFitx pattern;
    // The %d stays in the pattern as the place for the number that SetNewNameAutoNumeric finds.
    pattern.Set_Path_y_Fitx(Config->GetDirRutas(), DString(PtrIdiomaDef->Rutas[17]) << "%d.rte");  // "Route"
    SetNewNameAutoNumeric(pattern);
}

bool TRuta::UnLoad() {
    if (DeleteElement(this, true)) return true;
    // If it wasn't deleted the route stays, and is made visible.
    bits.visible = true;
    return false;
}

void TRuta::Hint_Elemento(THintElementoParams& p) {
    Nom__Elemento(p.texto);
    // The whole route is asked for before negative numbers are read as legs. Of those, -3 is the
    // leg from waypoint 2 to waypoint 3.
    if (p.indice >= 0 || p.indice == kWholeRoute) {
        p.texto << "  " << LengthText(Distancia_Total());
    } else if (-p.indice < Numero()) {
        const int end = int(-p.indice);
        String_Distancia_Rumbo_S((*this)[end - 1].Coord, (*this)[end].Coord, p.texto << "\r\n");
    }
}

// Of a road route only the waypoints that carry an instruction. The one before a roundabout tells the exit,
// too, unless that has a name of its own.
int TRuta::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) {
    if (!roadPath) return TBalizasBase::ObtenHijos_Adv(children, p);
    for (int i = 0; i < Numero(); i++) {
        TBaliza& w = (*this)[i];
        const bool isTold =
            i > 1 && w.Codigo == kRoundaboutExit && (!w.nombre.strlen() || w.nombre == (*this)[i - 1].nombre);
        if (!isTold && w.Codigo > kLastSilentCode && w.Codigo != kCodeWithoutInstruction &&
            *w.GetSubString(TBaliza::Symbol))
            children.Anyade(w);
    }
    return children.Numero();
}

TDibIG* TRuta::GetIcon(int& index, TStringNomFitx& file) {
    index = kTreeIcon;
    file = "";
    return nullptr;
}

TStringNomFitx TRuta::Get_Nom_Guardar_Como() const {
    TStringNomFitx name = nombre;
    AddExtension(name, "rte");                             // as of one from a file with others
    if (name.es_extension("OLC")) name.Cambia_Ext("rte");  // which is only read
    // Asked once the extension is settled, as what gets lost depends on the format. If something
    // would, another format is proposed: a GPX name becomes RTE, and any other becomes GPX.
    if (LostInRouteFile(*this, name, false).strlen())
        name.Cambia_Ext(name.es_extension("GPX") ? "RTE" : "GPX");
    return name;
}

void TRuta::Lista_Todos_Archivos(VectorS<TStringNomFitx>& main, VectorS<TStringNomFitx>& attached) {
    main.Anyade(nombre);
    for (TBaliza& waypoint : *this)
        if (waypoint.Contenedor) waypoint.Contenedor->Lista_Todos_Archivos(main, attached);
}

int TRuta::Dragable(int how, int) {
    // The order decides: a protected route can't be dragged at all, one that isn't a file is
    // copied, and one that is a file goes only as a file.
    return bits.protegido      ? DragRefused
           : !IsFile()         ? DragCopies
           : how == DragAsFile ? DragAsFile
                               : DragRefused;
}
bool TRuta::Aceptas_Drag(TElementoGPS& e, bool alsoRoutes) {
    // A route doesn't accept itself, as it would be both source and target.
    return e.Tipo() == OBJ_Waypoint || (alsoRoutes && e.Tipo() == OBJ_Route && &e != this);
}
int TRuta::PuedeCopiarCortarPegarBorrar() { return AllEditCommands; }
// The time of the first waypoint stands for the route; an empty route has none.
bool TRuta::GetElemTime(TTempsUTC& t) { return Numero() && (*this)[0].GetElemTime(t); }

size_t TRuta::MemoriaUsada() {
    size_t bytes = sizeof *this + (roadPath ? roadPath->MemoriaUsada() : 0) +
                   (measuringLine_ ? measuringLine_->MemoriaUsada() : 0);
    for (TBaliza& waypoint : *this) bytes += waypoint.MemoriaUsada();
    return bytes;
}

DString TRuta::Comentario_Tramo_2(int i, int) {
    return Existe(i) ? (*this)[i].GetSubString(TBaliza::Name) : "";
}

TDibIG* TRuta::Imagen_Tramo_2(int i, int, int& fromWaypoint) {
    int index = fromWaypoint = 0;
    TStringNomFitx file;
    return Existe(i) ? (*this)[i].GetIcon(index, file) : nullptr;
}

// ---- Fields

bool TRuta::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    ClearValue(value);
    // Times and search figures exist only with a planned way; without one the answer is false, not
    // 0. The range relies on the order of the enum.
    if (field == CAMPO_TrackDuration || (field >= CAMPO_RouteTimeTotal && field <= CAMPO_RouteVisitedNodes))
        return roadPath && roadPath->Retorna_Val_Campo_Global2(field, value, p);
    if (field == CAMPO_RouteName || field == CAMPO_RouteGroup)
        return TElementoGPS::Retorna_Val_Campo_Global2(field == CAMPO_RouteName ? CAMPO_Name : CAMPO_FileName,
                                                       value, p);
    if (field == CAMPO_RouteFaiRecord) {
        value.valor = faiMode;
        value.texto = kFaiModes[faiMode != NoFai];
        return true;
    }
    const std::optional<double> known = RouteNumber(*this, field);
    if (!known) return TBalizasBase::Retorna_Val_Campo_Global2(field, value, p);
    value.valor = *known;
    // The number stays in valor; only the text says that it means nothing.
    if (LacksAltitudes(*this, field)) return value.texto = "-", true;
    if (field == CAMPO_ElementMemoryInUse) value.texto << size_t(*known);
    Prepara_String_Campo(field, value, p);
    return true;
}

bool TRuta::Retorna_Val_Campo_Baliza(int i, TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    if (!Existe(i)) return false;
    ClearValue(value);
    TBaliza& waypoint = (*this)[i];
    switch (field) {
        case CAMPO_Altitude:
            // True with an empty value: the field exists here, but there is nothing to show. The
            // first waypoint does the same for the leg before it.
            if (!waypoint.HasAltitude()) return true;
            value.valor = waypoint.Coord.alt;
            break;
        case CAMPO_LegDistanceFromPreviousWaypoint:
        case CAMPO_LegBearing:
            if (!i) return true;
            value.valor = field == CAMPO_LegBearing ? Rumbo_Tramo(i) : Distancia_entre_wpt(i - 1, i);
            break;
        case CAMPO_LegDistanceFromStart:
            value.valor = Distancia_hasta_wpt(i);
            break;
        case CAMPO_LegGlideRatio:
            value.valor = GlideRatio(*this, i);
            break;
        case CAMPO_LegWptNumber:
            value.valor = i + 1;
            value.texto << i + 1;
            return true;
        case CAMPO_LegWaypoints:
            value.texto = waypoint.nombre;
            return true;
        default:
            // Leg fields that no case above handles are refused; the rest are asked of the
            // waypoint itself. The bounds rely on the order of the enum.
            return (field < CAMPO_LegDistanceFromPreviousWaypoint || field > CAMPO_LegGlideRatio) &&
                   waypoint.Retorna_Val_Campo_Global2(field, value, p);
    }
    Prepara_String_Campo(field, value, p);
    return true;
}

bool TRuta::Retorna_Val_Campo_Punto(TEnumCampo field, int i, TValCampo& value, TParamsRetValCampo& p) {
    return Retorna_Val_Campo_Baliza(i, field, value, p);
}

bool TRuta::Retorna_Val_Campo_Punto_2(TEnumCampo field, int i, int inLeg, TValCampo& value,
                                      TParamsRetValCampo& p) {
    // The count is that of BuscaTramoPunto: 0 is the waypoint and 3 is vertex 2 of its polyline.
    // Of a vertex only the altitude can be asked.
    if (inLeg <= 0) return Retorna_Val_Campo_Baliza(i, field, value, p);
    if (field != CAMPO_Altitude || !HayPolilinea_Tras_wpt(i) ||
        !(*this)[i].Polilinea->puntos.Existe(inLeg - 1))
        return false;
    const float altitude = (*this)[i].Polilinea->puntos[inLeg - 1].alt;
    ClearValue(value);
    // An unknown altitude leaves the value cleared, yet the answer is true, for the vertex exists.
    if (TAttrLines::IsAltitude(altitude)) value.valor = altitude;
    Prepara_String_Campo(field, value, p);
    return true;
}

bool TRuta::Retorna_Extremos_Campo(TEnumCampo field, double& min, double& max, bool international, int, int) {
    min = max = 0;
    if (field != CAMPO_Altitude || !Numero()) return false;
    const auto shown = [&](double metres) {
        // Metres stay as they are if international is set; otherwise they go through the user's
        // unit. With no known altitude both ends come from 0.
        return international ? metres : Unidades.Convierte_a_Usuario(metres, MAG_Altitude);
    };
    min = shown(Altura_Min());
    max = shown(Altura_Max());
    return true;
}

void TRuta::Obten_Campos_Props(TCampos& fields) {
    const bool debugging = Registro.EsModoProto();
    if (roadPath) {
        AddFields(fields, {CAMPO_RouteLength, CAMPO_TrackDuration});
        if (debugging)
            AddFields(fields, {CAMPO_RouteRetriesTotal, CAMPO_RouteRetriesPartial, CAMPO_RouteTimeTotal,
                               CAMPO_RouteTimeNetwork1, CAMPO_RouteTimeNetwork0, CAMPO_RouteTimeSearch,
                               CAMPO_RouteTimeIntersections, CAMPO_RouteTimeBack, CAMPO_RouteTimeWaypoints,
                               CAMPO_RouteTimePolylines, CAMPO_RouteVisitedNodes});
        // A planned way has this short list alone, without subfields or the fields set up in
        // CamposXML.
        return;
    }
    // A list from CamposXML takes the place of the built-in one as a whole.
    if (!CamposXML.Obten_Campos_Props(fields, OBJ_Route, -1, nullptr)) {
        AddFields(fields, {CAMPO_RouteName, CAMPO_RouteLength, CAMPO_WaypointsCount, CAMPO_RouteArea,
                           CAMPO_RouteColour, CAMPO_RouteWidthPixels});
        // The ground between the waypoints may lie higher or lower, as the route's graph shows.
        const auto& names = PtrIdiomaDef->Rutas;
        fields.Anyade(CAMPO_TrackHighestAltitude, names[50]);  // "Highest waypoint"
        fields.Anyade(CAMPO_TrackLowestAltitude, names[51]);   // "Lowest waypoint"
        fields.Anyade(CAMPO_TrackAltitudeFromStartToEnd);
        fields.Anyade(CAMPO_TrackAltitudeRange, names[52]);  // "Altitude range of the waypoints"
        fields.Anyade(CAMPO_TrackTotalClimb, names[53]);     // "Climb from waypoint to waypoint"
        fields.Anyade(CAMPO_WaypointsGroup);
        if (debugging) fields.Anyade(CAMPO_RouteFaiRecord);
        if (debugging && faiMode != NoFai) fields.Anyade(CAMPO_RouteFaiDistance);
    }
    InflaSubCampos(fields);
}

bool TRuta::Campo_Global_Editable(TEnumCampo field) const {
    // Colour to FAI record is one run in the enum, so a field inserted between them becomes
    // editable, too.
    return (field >= CAMPO_RouteColour && field <= CAMPO_RouteFaiRecord) || field == CAMPO_FileName ||
           IsListWideField(field) ||
           (field != CAMPO_WaypointsGroup && TElementoGPS::Campo_Global_Editable(field));
}

bool TRuta::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) {
    switch (field) {
        case CAMPO_RouteColour:
            color = uint32_t(value.AsInteger());
            break;
        case CAMPO_RouteWidthPixels:
            width = value.AsInteger();
            break;
        case CAMPO_RouteWidthOnGround:
            widthMetres = float(value.valor);
            break;
        case CAMPO_RouteFaiRecord:
            faiMode = value.AsInteger();
            // Choosing the FAI mode overwrites the radius of each waypoint: 2500 metres for the
            // first and last, 400 for the turns. Going back to no FAI leaves them so.
            for (int i = 0; faiMode != NoFai && i < Numero(); i++)
                (*this)[i].Radio.Set(i && i < Numero() - 1 ? kFaiTurnRadius : kFaiEndRadius);
            break;
        default:
            // Returning here keeps the two calls below for the fields changed above.
            return TBalizasBase::Modifica_Campo_Global2(field, value, error);
    }
    StyleLegs();
    TeModifique();
    return true;
}

bool TRuta::Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& choices) {
    if (field != CAMPO_RouteFaiRecord) return TBalizasBase::Get_Lista_Campo(dc, field, choices);
    for (const int mode : {NoFai, FaiTriangle}) choices.Anyade(new TValCampo(mode, kFaiModes[mode], nullptr));
    return true;
}

int TRuta::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    // A short menu stands alone; nothing below is added to it.
    if (AddShortMenu(menu, flags)) return true;
    const bool inTree = flags & CME_Tree;
    if (inTree) AddCommands(menu, {CMD_ZoomToThisPoint, CMD_Separator});
    menu.Anyade_Comanda(CMD_PropertiesOfRoute, inTree);
    if (IsFile()) menu.Anyade_Comanda(CMD_SaveRoute);
    menu.Anyade_Comanda(CMD_SaveRouteAs);
    // A route that is a file can be closed; one that isn't gets the submenu of its set instead.
    IsFile() ? menu.Anyade_Comanda(CMD_CloseRoute) : Anyade_Submenu_SubItem_Conjunto(menu);
    menu.Anyade_Comanda(CMD_Rename);
    if (IsFile()) menu.Anyade_Comanda(CMD_DeleteFromDisk);
    AddCommands(menu, {CMD_Separator, CMD_GraphsOfRoute, CMD_Separator, CMD_ListOfRouteWaypoints});
    menu.Anyade_Comanda(CMD_EditRoute, true);
    menu.Anyade_Comanda(CMD_Separator);
    Anyade_Command_Popup_SendTo(menu, this, OBJ_None);

    TVectorComandas tools, analysis;
    AddCommands(tools, {CMD_ReverseRoute, CMD_ConvertIntoTrack});
    menu.Anyade_Popup(PtrIdiomaDef->Menu[150], tools, SUBMENU_Tools);  // "Tools"
    if (inTree) menu.Anyade_Comanda(CMD_NewWaypoint, false, nullptr, "add");
    analysis.Anyade_Comanda(CMD_RouteThroughTracksInView);
    menu.Anyade_Popup(PtrIdiomaDef->Menu[88], analysis);  // "Analysis"
    AddCommands(menu, {CMD_Separator, CMD_NavigateThisRoute});
    return true;
}
