/*
 * Turns the place under the mouse into text for two status bars and for hints on the map.
 * Calcula_Datos_Ptr_Status stores the place in the document, and the bars are then composed from
 * fields that the fleet, the view or the pointed element answer, so it has to run before
 * Actu_Barras_Status. Notices share the first bar: Tell puts them into one ordered list, and the
 * timer, mouse movement or recovered maps take them out again. Notices without a source displace
 * the place text, while those about a file stand after it. Hints are built on request and don't
 * touch that list.
 */
#include "view/StatusTexts.h"

#include <set>

#include "base/Platform.h"
#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "geo/projections/DateLine.h"
#include "maps/element/TMapa.h"
#include "maps/mapset/TCjtoCharts.h"
#include "navigation/TThreadTiempoReal.h"
#include "navigation/fleet/TControlFlota.h"
#include "navigation/mobile/TDatosMovilMovingMap.h"
#include "settings/TConfig.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/WindowCallbacks.h"
#include "view/attachments/Attachments.h"
#include "view/export/SheetPainter.h"
#include "view/tools/LineEditor.h"
#include "view/tools/ViewMouse.h"
#include "waypoints/TBalizas.h"

namespace {

constexpr float kNoGround = -1000;
constexpr unsigned kTimeToRead = 15000;  // milliseconds

// "Volume (%): 80" takes the place of "Volume (%): 90".
std::string WithoutFigures(std::string text) {
    std::erase_if(text, [](char c) { return c >= '0' && c <= '9'; });
    return text;
}

// The bar shows the time that hints and graphs show, though settings of earlier versions name that in UTC.
TEnumCampo InLocalTime(TEnumCampo field) {
    return field == CAMPO_DateUtc ? CAMPO_LocalDate : field == CAMPO_TimeUtc ? CAMPO_LocalTime : field;
}

// Parsed anew at each call, so callers can rewrite or drop fields without changing the setting.
TCampos FieldsOf(TstringConfig& setting) {
    TCampos fields;
    fields << setting.d_str().c_str();
    return fields;
}

// What the chart itself knows of one of its points; null unless it names exactly one.
TBaliza* DetailedMarinePoi(TDatos_VarnoGPS& document, TPuntoCoord place) {
    constexpr int kReadDetails = 1;
    TBalizas& found = document.MarinePois();
    const bool read = document.Mapas().Lee_POIs_En_Coord(place, found, kReadDetails);
    // The pointer leads into the document's own list of points and holds only until that list is
    // filled again.
    return read && found.Numero() == 1 ? &found[0] : nullptr;
}

void AddLine(DString& text, const DString& line) {
    if (text.strlen()) text << "\r\n";
    text << line;
}

DString Formatted(double number, TEnumTipoMagnitudes magnitude) {
    TValCampo value(number, "", nullptr);
    TParamsRetValCampo withUnit{.con_unidad = true};
    // No field stands behind the number, so -1 is passed for it and the magnitude goes along as an
    // argument of its own.
    TElementoGPS::Prepara_String_Campo_S(TEnumCampo(-1), value, withUnit, magnitude);
    return value.texto;
}

}  // namespace

void StatusTexts::Calcula_Datos_Ptr_Status(const TPointIG& mouse) {
    TPuntoCoord place;
    // When the pixel meets no place, raton keeps its old value but the local place stays empty,
    // and the fleet is told so below.
    if (view_.idc.modo == MODE_3D ? view_.GetCoordsPantallaSuperf(mouse, place)
                                  : view_.idc.cvar_inv(mouse, place))
        view_.Datos().raton = place = WithinHalfTurn(place);
    TControlFlota& fleet = view_.Datos().Flota();
    const TDatosMovilMovingMap* const mobile = fleet.MovilSeleccionado();
    // Compared before Set_Punt_Mouse hands over the new position. Besides a moved pixel, it counts
    // when the mouse enters or leaves the world, as the line then appears or vanishes.
    const bool lineMoved =
        mobile && (mobile->Punto_Elastico != mouse || mobile->mousePlace.Rellenado() != place.Rellenado());
    fleet.Set_Punt_Mouse(place, mouse);
    if (lineMoved && Config->TiempoReal.Elastic_Line && fleet.EsActivo()) view_.Repaint();
}

void StatusTexts::Actu_Barras_Status() {
    Actu_Barra_Status_1();
    // While positions come it changes with the panels.
    if (!view_.Datos().Flota().EsActivo()) Actu_Barra_Status_MovingMap();
}

void StatusTexts::Actu_Barra_Status_1() {
    if (!view_.Window().onStatusBar) return;
    DString place;
    TCampos fields = FieldsOf(Config->Campos.BarraStatus);
    for (TDatosCampo& entry : fields) entry.campo = InLocalTime(entry.campo);
    Obten_String_Campos(place, fields, LABELS_None, "    ");
    // True also when there are no notices at all. With only a map's failure in the list, the bar
    // reads place, then failure; once a notice without a source joins, the place gives way to the
    // notices.
    const bool onlyFiles = std::ranges::none_of(telling_, &std::string::empty, &Notice::source);
    ShowNotices(onlyFiles ? place : DString());
}

void StatusTexts::Actu_Barra_Status_MovingMap() {
    if (!view_.Window().onStatusBarMovingMap) return;
    DString text;
    TCampos fields = FieldsOf(Config->TiempoReal.Campos_Status_MovingMap2);
    for (const TEnumCampo picture :
         // only the dashboard can show them
         {CAMPO_SatellitesInView, CAMPO_NavSymbol, CAMPO_NavSymbolOfSecondNextPoint})
        fields.Elimina(picture);
    const TControlFlota& fleet = view_.Datos().Flota();
    // any_of stops at the first port that reports trouble, so the text of the main GPS wins over
    // that of the second.
    const bool troubled = std::ranges::any_of(std::array{PORT_Gps, PORT_SecondGps}, [&](int port) {
        return fleet.Port(port) && fleet.Port(port)->Get_Status_Downloads(text);
    });
    // Why the GPS stays silent wants the bar for itself; the maps' properties tell the rest.
    if (!std::exchange(portFails_, troubled) && troubled) ForgetNotices();
    // The fields would tell of the mouse instead.
    const GpsState state = fleet.Port(PORT_Gps) ? fleet.GetEstadoGPS() : GPS_Off;
    if (!troubled && state == GPS_NoPosition)
        text = PtrIdiomaDef->Comunicaciones[50];  // "Waiting for satellites..."
    else if (!troubled && (state == GPS_Connecting || state == GPS_Silent))
        text = PtrIdiomaDef->MovingMap[95];  // "Waiting for data from the GPS. If none comes: ..."
    else if (fleet.EsActivo() && !troubled)
        Obten_String_Campos(text, fields, LABELS_Names, nullptr);
    // Sent even when empty, which clears what the bar showed before.
    view_.Window().onStatusBarMovingMap(text);
}

void StatusTexts::SetStatusBar1(const DString& text) {
    if (view_.Window().onStatusBar) view_.Window().onStatusBar(text);
}

// A notice of the same kind is removed first, so a repeated one moves and gets a new time instead
// of standing twice. With first set, a notice without a source goes to the very front, and one
// about a file goes before the other file notices but behind those without a source. Otherwise it
// joins the end.
void StatusTexts::Tell(const DString& text, bool first, const std::string& source) {
    constexpr size_t kMostAtOnce = 5;
    const Notice notice{text.c_str(), source, GetTickCount() + kTimeToRead};
    std::erase_if(telling_, [kind = WithoutFigures(notice.text)](const Notice& old) {
        return WithoutFigures(old.text) == kind;
    });
    const auto ofFiles = std::ranges::find_if(telling_, [](const auto& old) { return !old.source.empty(); });
    telling_.insert(!first ? telling_.end() : source.empty() ? telling_.begin() : ofFiles, notice);
    // One notice is added per call, so dropping a single one is enough to keep the limit of five.
    if (telling_.size() > kMostAtOnce) telling_.pop_back();
    ShowNotices();
}

// Compares the whole text, figures included, unlike Tell; the bar is rewritten only if something
// was removed.
void StatusTexts::Withdraw(const DString& text) {
    if (std::erase_if(telling_, [&](const Notice& notice) { return notice.text == text.View(); }))
        Actu_Barra_Status_1();
}

void StatusTexts::TellWhoReturns(const DString& text) {
    Tell(text, true);
    // Tell has just put this notice at the front, as it is first and has no source. Without a time
    // DropOldNotices leaves it alone until MouseMoved sets one.
    telling_.front().until.reset();
}

void StatusTexts::MouseMoved() {
    for (Notice& notice : telling_)  // those of maps wait for something else
        if (!notice.until && notice.source.empty()) notice.until = GetTickCount() + kTimeToRead;
}

void StatusTexts::DropOldNotices() {
    const unsigned now = GetTickCount();
    // The difference is taken unsigned and read as signed, so it survives the wrap of the tick
    // count. With until at 5000 after the wrap and now at 4294960000, it is 12296 and the notice
    // stays.
    const auto isOld = [&](const Notice& notice) { return notice.until && int(*notice.until - now) <= 0; };
    if (std::erase_if(telling_, isOld)) Actu_Barra_Status_1();
}

void StatusTexts::ForgetChanges() {
    std::erase_if(telling_, [](const Notice& notice) { return notice.source.empty(); });
    Actu_Barra_Status_1();
}

void StatusTexts::ForgetNotices() {
    telling_.clear();
    Actu_Barra_Status_1();
}

// The text passed in comes first. Its fields already end in four blanks, so the first notice gets
// no separator and the later ones do.
void StatusTexts::ShowNotices(DString all) {
    for (const char* space = ""; const Notice& notice : telling_)
        all << std::exchange(space, "    ") << notice.text.c_str();
    SetStatusBar1(all);
}

// A map that has recovered may tell the same again. Addresses differ from tile to tile.
void StatusTexts::TellFailedMaps() {
    const auto forget = [this](const std::string& file) {
        const auto isAbout = [&](const Notice& notice) { return notice.source == file; };
        // When the last notice goes, the place under the mouse has to come back; otherwise the
        // remaining ones are just written again.
        if (std::erase_if(telling_, isAbout)) telling_.empty() ? Actu_Barra_Status_1() : ShowNotices();
    };
    const std::vector<TMapa*> maps = view_.Datos().Mapas().GetChartsRemote();
    bool news = false;
    // A map that was closed loses its remembered reason, so it can tell it again when reopened.
    // The comma lets forget run only for such maps and still yields true for the removal.
    std::erase_if(told_, [&](const auto& told) {
        const auto isOpen = [&](const TMapa* map) { return told.first == map->nombre.c_str(); };
        return std::ranges::none_of(maps, isOpen) && (forget(told.first), true);
    });
    for (const TMapa* map : maps) {
        // A map seen for the first time gets an empty entry here, which means that nothing has
        // been told.
        std::string& told = told_[map->nombre.c_str()];
        const std::string_view message = map->lastMessage.View();
        // Cut before the address; if there is none, find returns npos and substr keeps the whole
        // message.
        const std::string reason(message.substr(0, message.find(" http")));
        if (!map->bits.visible || !LacksTiles(reason.c_str())) {
            // Nothing was told of this map, so there is nothing to take back and no news.
            if (std::exchange(told, "").empty()) continue;
            forget(map->nombre.c_str());
            news = true;
        } else if (std::exchange(told, reason) != reason) {
            news = true;
            forget(map->nombre.c_str());
            Tell(map->nombre.nom_fitx_sinext() << ": " << reason.c_str(), !map->backdrop,
                 map->nombre.c_str());
            // Tell gave the notice a time. Only a backdrop keeps it; for other maps the notice
            // stays until the reason changes or the map recovers, is hidden or is closed. It is
            // looked up by source, since it may stand anywhere in the list.
            for (Notice& notice : telling_)
                if (!map->backdrop && notice.source == map->nombre.c_str()) notice.until.reset();
        }
    }
    // Properties show the last message, too.
    if (news) view_.Post([this] { view_.Datos_Modificados(nullptr, DM_OnlyOnTop); });
}

void StatusTexts::Obten_String_Campos(DString& text, const TCampos& fields, Labels labels,
                                      const char* separator) {
    TElementoGPS* const fleet = view_.Datos().Flota().EsActivo() ? &view_.Datos().Flota() : nullptr;
    const bool atPoint = view_.Verifica_Objetos_SenySelec() && view_.pointedPart >= 0;
    std::set<TEnumTipoMagnitudes> told;
    for (const TDatosCampo& entry : fields) {
        TValCampo value;
        TParamsRetValCampo request{.con_unidad = true, .lists = true};
        // The first source that answers wins: the moving fleet, then the view, then the pointed
        // part of an element.
        const bool answered = (fleet && fleet->Retorna_Val_Campo_Global1(entry.campo, value, false, true)) ||
                              view_.Retorna_Val_Campo_Global1(entry.campo, value, false, true) ||
                              (atPoint && view_.Objeto_Senyalado->Retorna_Val_Campo_Punto(
                                              entry.campo, int(view_.pointedPart), value, request));
        if (!answered || !value.texto.strlen() || value.texto == "?") continue;
        if (labels == LABELS_None && !value.comun) continue;  // "-" alone tells nothing
        DString label;
        // Of two altitudes the second tells what it is.
        const bool isSecond = !told.insert(Magnitud_Campo(entry.campo)).second;
        if (labels == LABELS_Names || (labels == LABELS_None && isSecond)) Nombre_Campo(entry.campo, label);
        if (labels == LABELS_Abbreviations) Abreviacion_Campo(entry.campo, label);
        // The separator follows the last field too, and an empty label still leaves its blank in
        // front of the value.
        text << label << " " << value.texto << (separator ? separator : " ");
    }
}

bool StatusTexts::Hint_Mapa_2D(DString& text) {
    // While something is being edited the hint belongs to the line editor, and the setting below
    // doesn't silence it.
    if (view_.Estado() != VIEW_Normal && view_.Estado() != VIEW_ChoosingRoute) {
        LineEditor& editor = view_.Tool<LineEditor>();
        return editor.lines && editor.Hint(text);
    }
    if (!Config->Windows.Ver_Hints_Mapa) return false;
    if (view_.Verifica_Objetos_SenySelec()) {
        TPuntoCoord place;
        THintElementoParams hint;
        hint.indice = view_.pointedPart;
        if (view_.GetCoordsPantallaSuperf(view_.Tool<ViewMouse>().mouse, place)) hint.punto = &place;
        // The selected part means something only if the pointed element is also the selected one.
        if (view_.Objeto_Senyalado == view_.Datos().selected) hint.selIndex = view_.selectedPart;
        hint.idc = &view_.idc;
        view_.Objeto_Senyalado->Hint_Elemento(hint);
        text = hint.texto;
    }
    return text.strlen() > 0;
}

void StatusTexts::ElementHint(DString& text, TPuntoCoord& place) {
    // A mark that tells whether Hint_Elemento has set a pixel of its own; if it has, the place
    // moves there.
    const TPointIG kUnmoved(-123, -123);
    const bool pointed = view_.Verifica_Objetos_SenySelec();
    TElementoGPS* e = pointed ? view_.Objeto_Senyalado : view_.Datos().selected;
    if (const auto* poi = dynamic_cast<TBaliza*>(e); poi && poi->padre && poi->IsNavionicsPOI()) {
        // The details replace the plain point as the selection. If the chart doesn't name exactly
        // one, e becomes null, the selection is cleared and no hint follows.
        e = DetailedMarinePoi(view_.Datos(), poi->Coord);
        view_.SetObjetoSeleccionado(e, -1, true);
    }
    if (!e) return;
    if (Config->Windows.Hint_Mode_Enabled && Config->Windows.Hint_Mode_Standard) {
        THintElementoParams hint;
        hint.indice = pointed ? view_.pointedPart : view_.selectedPart;
        hint.punto = &place;
        hint.idc = &view_.idc;
        hint.screen = kUnmoved;
        e->Hint_Elemento(hint);
        text << hint.texto;
        if (hint.screen != kUnmoved) view_.GetCoordsPantallaSuperf(hint.screen, place);
    }
    // Outside the check for hints, so a click plays the attachment even when hints are switched
    // off.
    TContenedor* const attached = e->GetContenedor(int(pointed ? view_.pointedPart : view_.selectedPart));
    if (DString untold; attached && Config->TiempoReal.OnClickPlayAttached)
        Ejecuta_Contenedor(view_, *attached, RUN_Clicked, untold);
}

void StatusTexts::Hint_Elemento_Modo(DString& text, TPuntoCoord& place) {
    auto& wanted = Config->Windows;
    if (view_.idc.modo == MODE_3D) return;
    text = "";
    // Comes before the settings are checked because it may also play an attachment. It may move
    // the place as well, and the lines below then tell of the new one.
    ElementHint(text, place);
    if (!wanted.Hint_Mode_Enabled || !place.Verifica_NoAberrante()) return;
    if (wanted.Hint_Mode_Coordinates) {
        DString coordinates;
        place.Coord_a_String(coordinates);
        AddLine(text, coordinates);
    }
    if (TPuntoCoord from; view_.GetCoordProximityCenter(from)) {
        if (wanted.Hint_Mode_Bearing) AddLine(text, Formatted(Demora_Coords(from, place, false), MAG_Angle));
        if (wanted.Hint_Mode_Distance) AddLine(text, Formatted(Distancia(from, place), MAG_Distance));
    }
    // An unwanted altitude isn't looked up, and it gives the same value as missing ground. Land
    // below sea level, such as -5, is still shown.
    const float ground =
        wanted.Hint_Mode_Altitude ? view_.Datos().Altura_Suelo(place, false, kNoGround) : kNoGround;
    if (ground > kNoGround) AddLine(text, Formatted(ground, MAG_Altitude));
}
