// The controller's life, its tools, and what it does about changed settings.
#include "view/TVisor_VarnoGPS.h"

#include <algorithm>
#include <atomic>

#include "base/TTemps.h"
#include "canvas/IDC_VarnoGPS.h"
#include "charts/photos/TJpegExif.h"
#include "dem3d/grid/TFiltroDibDem.h"
#include "dem3d/objects/TCache3DI.h"
#include "dem3d/relief/TRelieves.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/TLoadedElements.h"
#include "drawing/DrawingHooks.h"
#include "elements/colours/TColorVariableHipsometrico.h"
#include "elements/fields/FieldHooks.h"
#include "maps/mapset/TCjtoCharts.h"
#include "maps/raster/TCacheCeldas_GENERAL.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "view/MapScales.h"
#include "view/ViewPainter.h"
#include "view/WindowCallbacks.h"
#include "view/clipboard/TClipboardObjsVarno.h"
#include "view/files/MovedWaypoints.h"
#include "view/navigation/Guidance.h"
#include "view/navigation/LiveInput.h"
#include "view/tools/LineEditor.h"
#include "view/tools/Removals.h"
#include "view/tools/TLineaMedicionDistancia.h"

namespace {

// A change to one of these makes Config_SetValorStr calculate all tracks again.
constexpr std::string_view kKeysOfTrackFigures[] = {
    "Minumum_Altitude_Acumulation", "MinSpeed_Moving2", "TrackLegDistanceInterval",
    "TrackLegTimeInterval",         "TrackLegMode",     "Metodo_Energia_Estimada",
    "Altitude_Mode_Baro_GPS_2"};
// These are stored through ChangeWayOfTravelling while a document is open.
constexpr std::string_view kKeysOfRouting[] = {"XX_OffRoadOnRoadMode", "Vehicle_Type",
                                               "Algorithm_Shortest_Route", "Params_Shortest_Route"};
constexpr std::string_view kKeysOfShading[] = {"Sombreado_Todo_DEM", "Pintar_Curvas_Nivel_DEM",
                                               "Salto_Color_Todo_DEM", "Hypsometric_Colors",
                                               "DrawMapsShadingRelief"};

// Contour lines lie where the colour changes, which is nowhere without steps.
void ProposeContourStep() {
    constexpr float kUsualStep = 100;  // metres
    // Only a step below the least one is replaced; a larger one that the user has set stays.
    if (auto& relief = Config->DEM;
        relief.Pintar_Curvas_Nivel_DEM && relief.Salto_Color_Todo_DEM < TFiltroDibDemBase::kLeastContourStep)
        relief.Salto_Color_Todo_DEM = kUsualStep;
}

}  // namespace

// The hooks capture nothing of this view and may outlast it. The retry callback holds `this`, so
// ShutDown has to take it back.
TVisor_VarnoGPS::TVisor_VarnoGPS(IDC_VarnoGPS& view)
    : TVisor_VarnoGPS_Comun(view), window_(std::make_unique<WindowCallbacks>()) {
    Calcula_Hora_Local();
    DrawingHooks.NewExif = [] { return std::make_unique<TJpegExif>(); };
    FieldHooks.ListScales = [](IDCcoord* shown, double scale, VectorP<TValCampo>& list) {
        Crea_Lista_Escalas_Norm(shown, list, scale, false);
    };
    FieldHooks.Icon3D = [](const TStringNomFitx& file) { return Cache3DI.FlatIcon(file); };
    TVolGPS::DownloadTrackProviders();
    // Invalidate is for the main thread only, so the callback goes through Post.
    _CacheCeldas_GENERAL.SetCallbackRetry([this] { Post([this] { Invalidate(nullptr); }); });
}

TVisor_VarnoGPS::~TVisor_VarnoGPS() { ShutDown(); }

void TVisor_VarnoGPS::ShutDown() {
    // A derived destructor calls this first and the base destructor calls it again; the second
    // call does nothing.
    if (std::exchange(destroying_, true)) return;
    _CacheCeldas_GENERAL.SetCallbackRetry(nullptr);
    *window_ = {};
    // The document outlives the view, so its pointers back to the view are cleared here. DatosC
    // itself is reset last, so that the tools can still reach the document while they are deleted.
    if (DatosC) {
        DisconnectMovingMap(*this);
        DatosC->undo.visor = nullptr;
        DatosC->gpsEvent.reset();
        DatosC->placeholders.Vacia();
        DatosC->Mapas().openMap = nullptr;
        DatosC->Loaded().padre = nullptr;
        for (const DocumentCollection& c : DatosC->Collections())
            if (c.node && c.node->padre == this) c.node->padre = nullptr;
    }
    // Newest first: a tool that asks for another in its constructor is kept after that one, and so
    // goes before it. The slot is emptied before the tool dies, and the loop also deletes tools
    // that are made meanwhile.
    while (!toolOwners_.empty()) {
        const std::shared_ptr<void> last = std::move(toolOwners_.back());
        toolOwners_.pop_back();
        std::ranges::replace(tools_, last.get(), nullptr);
    }
    DatosC = nullptr;
}

// The count is shared by all views, as Tool keeps one slot number per class for the whole program.
size_t TVisor_VarnoGPS::NewToolSlot() {
    static std::atomic<size_t> slots = 0;
    return slots++;
}

void* TVisor_VarnoGPS::KeepTool(size_t slot, std::shared_ptr<void> tool) {
    // Slots in between stay null until their tools are needed: keeping slot 7 in a vector of 3
    // leaves 3 to 6 empty.
    if (slot >= tools_.size()) tools_.resize(slot + 1);
    toolOwners_.push_back(std::move(tool));
    return tools_[slot] = toolOwners_.back().get();
}

bool TVisor_VarnoGPS::Config_SetValorStr(const char* section, const char* key, const char* text) {
    const std::string_view name = key;
    bool known = false;
    // `known` is read straight after, so ChangeWayOfTravelling has to run this before it returns;
    // if it doesn't run it, the setting counts as unknown.
    const auto store = [&] { known = TVisor_VarnoGPS_Comun::Config_SetValorStr(section, key, text); };
    const bool isOfRouting = DatosC && std::ranges::count(kKeysOfRouting, name);
    isOfRouting ? ChangeWayOfTravelling(*this, store) : store();
    // For an unknown key nothing is calculated or painted again.
    if (!known) return false;
    // Reads the setting from Config, so it must come after the storing, and before the filters
    // below are cancelled, so that they find the new step.
    if (name == "Pintar_Curvas_Nivel_DEM") ProposeContourStep();
    if (name == "Hypsometric_Colors") colores_hipsometricos.Lee();
    if (DatosC && std::ranges::count(kKeysOfTrackFigures, name)) {
        Datos().tracks_RecalculaTodos();
        Modificado_Objetos(false, nullptr);  // their sections have been made anew
        Tool<ViewPainter>().Actu_Color_Variable_Tracks();
    }
    if (DatosC && std::ranges::count(kKeysOfShading, name)) {
        Datos().Relieves().CancelaFiltros();
        if (idc.modo == MODE_3D) Datos().Mapas().CancelaFiltros();
    }
    InvalidateAll();
    return true;
}

// What undo keeps lies on the former datum.
void TVisor_VarnoGPS::Cambia_Datum_Interno(int datum) {
    // The undo steps are dropped, while the measuring line, the clipboard and the moved waypoints,
    // which tools keep, are converted to the new datum.
    if (DatosC) {
        Tool<Removals>().Finish();
        Datos().undo.Clear();
        Tool<LineEditor>().ForgetUndo();
        Tool<TLineaMedicionDistancia>().Cambia_Datums_Todo(Config->Coordenadas.Datum, datum);
        Tool<TClipboardObjsVarno>().Cambia_Datums_Todo(Config->Coordenadas.Datum, datum);
        Tool<MovedWaypoints>().Cambia_Datums_Todo(Config->Coordenadas.Datum, datum);
    }
    // Must come last: the conversions above read the former datum from Config.
    TVisor_VarnoGPS_Comun::Cambia_Datum_Interno(datum);
}
