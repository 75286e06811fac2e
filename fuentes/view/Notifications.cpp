// How changes reach the view and the window.
#include "StorageElements/TListStorageElements.h"
#include "base/ErrorTexts.h"
#include "base/TRegistroUsuario.h"
#include "base/threads/TThreadZKV.h"
#include "canvas/IDC_VarnoGPS.h"
#include "dem3d/relief/TRelieves.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecBalizas.h"
#include "document/operations/FittedFiles.h"
#include "files/Warning_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/mapset/TCjtoCharts.h"
#include "view/Messages.h"
#include "view/PanelNews.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/ViewPainter.h"
#include "view/VolumeChanges.h"
#include "view/WindowCallbacks.h"
#include "view/commands/DeviceCommands.h"
#include "view/navigation/Guidance.h"
#include "waypoints/TBalizas.h"

namespace {

// Carries changes of the document to the canvas, the panels and the window. The member
// Modificado_Objetos takes the larger ones: it measures the data, has the helper of the same name
// replace a blank map or move the view, marks the images as old and ends in Datos_Modificados.
// That one first clears pointers to elements that are gone, then calls the window unless PanelNews
// holds the news back. The window's callbacks may be unset, so they are tested before use. Calls
// from other threads are posted to the view.
constexpr int kVolumesSettleMs = 1100;
constexpr int kWarningVolumes = 26007;
constexpr double kSmallestScale = 1e-8;

// Edits replace the children of an element without telling anybody.
void Datos_Modificados_Ex(TVisor_VarnoGPS& view) {
    TDatos_VarnoGPS& document = view.Datos();
    KeepStep(view);
    // These pointers are cleared before the window hears of the change, so that its handlers do
    // not meet an element that an edit has replaced.
    for (TElementoGPS** kept : {&view.Objeto_Senyalado, &document.selected, &document.edited,
                                &document.cameraAnchor, &document.selection.actual})
        if (!view.Verifica_Objeto(*kept)) *kept = nullptr;
    VectorP<TElementoGPS>& several = document.selection.elems;
    std::vector<TElementoGPS*> living;
    // Survivors are gathered apart because the list is emptied before it is refilled. With three
    // selected and one gone, the other two go back in their old order; with none gone the list is
    // not touched.
    for (TElementoGPS& e : several)
        if (view.Verifica_Objeto(&e)) living.push_back(&e);
    if (int(living.size()) == several.Numero()) return;
    several.Vacia();
    for (TElementoGPS* e : living) several.Anyade(e);
}

// The count is tested first, so that element 0 exists. Two maps do not count as blank, even if
// both are empty.
bool OnlyBlankMap(TCjtoCharts& maps) { return maps.Numero() == 1 && maps.ElemN(0)->Es_Vacio(); }

// `projection`: that of a blank map behind the data; null: any.
void Modificado_Objetos(TVisor_VarnoGPS& view, const TRectCoord& extent, bool fit,
                        const TProyeccion* projection) {
    TCjtoCharts& maps = view.Datos().Mapas();
    // Read before the map may be replaced, to be put back at the end. An empty view has no place
    // worth keeping, so it is fitted even when the caller did not ask for it.
    TPuntoCoord centre;
    float scale = 0;
    if (view.Visor2DVacio() || !view.idc.Get_Centro_y_Escala(centre, scale)) fit = true;

    const bool blank = OnlyBlankMap(maps);
    const bool otherProjection =
        blank && projection && !(*projection == maps.Primario()->GetProyeccionView());
    TRectCoord shown;
    // Nothing moves if a usable map is there and either no fit was asked for or the data already
    // touch the screen. A blank map that is to be fitted goes on, to be made anew around the data.
    if (maps.HayChart() && !otherProjection && !(blank && fit) && view.Obten_Rect_Pantalla(shown) &&
        (!fit || extent.Rect_Contacto(shown)))
        return;

    if (blank) {
        // Without a projection the view passes the test below and takes that of the new map.
        view.idc.Proyeccion_NULL();
        maps.Vacia();
    }
    if (!maps.HayChart() && extent.filled) view.Recarga_Chart_Vacia(extent, projection);
    if (maps.HayChart() && !view.idc.Proyeccion()) view.Set_IDC_Projection();
    // With nothing to fit, the former place returns. A scale still at 0, from a failed reading, is
    // below the limit and leaves the view alone.
    if (fit && extent.filled)
        view.ZoomRect(extent, -1, false, FittedFiles(view.Datos(), true));
    else if (scale > kSmallestScale)
        view.idc.Posiciona_Centro_y_Escala(centre, scale);
}

}  // namespace

void TVisor_VarnoGPS::Invalidate(const TTipoInvalidate* kind) {
    idc.base_image_old = true;
    idc.InvalidateAll(kind);
}

// Leaves base_image_old as it is, unlike Invalidate, which has the base image renewed too.
void TVisor_VarnoGPS::Repaint() { idc.InvalidateAll(nullptr); }

void TVisor_VarnoGPS::InvalidateAll() {
    Tool<ViewPainter>().miniatureOld = true;
    Invalidate(&InvTodo);
    if (Window().onInvalidateAll) Window().onInvalidateAll(&InvTodo);
}

void TVisor_VarnoGPS::Modificado_Objetos(bool fit, TElementoGPS* e, EFlgaDatosModificados what) {
    // While busy the whole notice is dropped, callbacks included; it is not kept for later.
    if (busy) return;
    TRectCoord extent;
    Incre_Extremos3(extent, true);
    ViewPainter& painter = Tool<ViewPainter>();
    painter.Actu_Color_Variable_Tracks();
    painter.miniatureOld = true;
    // Only a relief with a grid prescribes the projection of a blank map; otherwise null lets any
    // do. The leading :: is needed to reach the helper, which the member would hide.
    TRelieve* const relief = Datos().Relieves().ElemN(0);
    ::Modificado_Objetos(*this, extent, fit, relief && relief->grid ? &relief->GetProyeccionView() : nullptr);
    SetTitulo();
    idc.Actualiza_Scrolls();
    Invalidate(&InvTodo);
    Datos_Modificados(e, what);
}

void TVisor_VarnoGPS::Datos_Modificados(TElementoGPS* e, EFlgaDatosModificados what) {
    // The clearing is done even if the panels wait. The element is verified again below, and the
    // window gets null for one that is gone.
    if (DatosC) Datos_Modificados_Ex(*this);
    if (Tool<PanelNews>().Waits(PanelNews::Data)) return;
    if (Window().onDatosModif) Window().onDatosModif(Verifica_Objeto(e) ? e : nullptr, what);
}

// The lines of a vector map can be changed only while it is edited, and the panels show what can be changed.
void TVisor_VarnoGPS::SetEstado(TEnumEstadoWinMapa state) {
    // The state is stored before the tests, so it changes even when no news follows. News goes out
    // only on entering or leaving the editing of a vector map, not from calibrating to another
    // state.
    const TEnumEstadoWinMapa former = std::exchange(state_, state);
    if (destroying_ || (former == VIEW_EditingVectorMap) == (state == VIEW_EditingVectorMap)) return;
    Post([this] { Datos_Modificados(GetObjetoSeleccionado(), DM_OnlyOnTop); });
}

void TVisor_VarnoGPS::Post_DatosModificados(TElementoGPS* e) {
    if (destroying_) return;
    if (TThreadZKV::InMainThreadNow()) return Datos_Modificados(e);
    // The element may be deleted before this runs; Datos_Modificados verifies the pointer before
    // handing it on.
    Post([this, e] { Datos_Modificados(e); });
}

void TVisor_VarnoGPS::RefrescaElementoGPS(TElementoGPS* e) {
    Datos_Modificados(e);
    Invalidate(&InvTodo);
}

void TVisor_VarnoGPS::Actu_Checks_Global() {
    if (Window().onUpdateChecks) Window().onUpdateChecks();
}

// ---- The title

void TVisor_VarnoGPS::SetTitulo() {
    if (!Window().onTitle) return;
    DString title;
    GetTituloVarno(title);
    Window().onTitle(title);
}

void TVisor_VarnoGPS::GetTituloVarno(DString& title) {
    title = PtrIdiomaDef->ProgramName();
    if (Registro.EsModoProto()) {
        Registro.GetStrVersion(title << " (");
        title << ")";
    }
    const auto detail = [&](const char* what, const DString& name) {
        title << " - " << what << ": " << name;
    };
    if (TMapa* map = Datos().Mapas().HayChart() ? Datos().Mapas().Primario() : nullptr) {
        DString name;
        map->Nom__Elemento(name);
        // "Calibrating"
        if (Estado() == VIEW_Calibrating)
            detail(PtrIdiomaDef->Mapas[20801], name);
        else if (map->nombre.strlen() && !map->Es_Vacio() && !map->backdrop)
            detail(PtrIdiomaDef->Mapas[20802], name);  // "Map"
    }
    TVecBalizas& waypoints = Datos().Balizas();
    // The file that is open for new waypoints is named before the first in the list. One without a
    // name adds nothing to the title.
    const TElementoGPS* taking = waypoints.OpenForNew();
    if (const TElementoGPS* file = taking ? taking : waypoints.ElemN(0); file && file->nombre.strlen())
        detail(PtrIdiomaDef->Balizas[20803], file->nombre.nom_fitx_ext());  // "Waypoints"
}

// ---- Errors and warnings

void TVisor_VarnoGPS::ShowError(const DString& text) {
    if (IsNote(text))
        ShowNote(text);
    else if (text.strlen())
        ShowMessage(text, MB_Error);
}

// ---- Folders and volumes

void TVisor_VarnoGPS::Do_WM_DEVICECHANGE() {
    if (!TThreadZKV::InMainThreadNow()) return Post([this] { Do_WM_DEVICECHANGE(); });
    VolumeChanges& changes = Tool<VolumeChanges>();
    if (!changes.listening) return;
    Warning_VarnoGPS(kWarningVolumes, "Do_WM_DEVICECHANGE", 0);
    // Each notice takes a number, and its scan runs only if no later one came. If 5, 6 and 7
    // arrive in quick succession, 5 and 6 give up and 7 scans, 1.1 seconds after the last.
    const auto rescan = [this, &changes, notice = ++changes.notices] {
        if (notice != changes.notices)
            return Warning_VarnoGPS(kWarningVolumes, "peWM_DEVICECHANGE -> desestimado", 0);
        Devices(*this).PostReScan();
        Warning_VarnoGPS(kWarningVolumes, "peWM_DEVICECHANGE -> OK!", 0);
    };
    Post(rescan, kVolumesSettleMs);
}
