// The commands that open, list, add and edit attached files.
#include "document/TDatos_VarnoGPS.h"
#include "elements/attachments/TContenedorManager.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/TFicheroZKV.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/pages/TCFrame_Edit_html.h"
#include "frames/shell/MainWindow.h"
#include "tracks/TVolGPS.h"
#include "view/Messages.h"
#include "view/attachments/Attachments.h"
#include "view/commands/Edits.h"

namespace {

using Call = const CommandCall&;

// The mode is always RUN_Asked, as the user started this by a command. The message depends on the
// error text alone, so it also appears when some files ran and one of them failed.
void Run(TVisor_VarnoGPS& view, TContenedor& attached, int which) {
    DString error;
    Ejecuta_Contenedor(view, attached, RUN_Asked, error, which);
    if (error.strlen()) ShowMessage(error, MB_Error);
}

// A file is run through its container, by its index there, so that only this one opens and not its
// neighbours.
void Click_Command_Contenedor_Ejecuta(CommandCall& call) {
    if (auto* file = dynamic_cast<TFitxCont*>(call.element); file && file->contenedor)
        return Run(call.view, *file->contenedor, file->contenedor->fitxers.Busca_Numero(file));
    // For a shape, the element's name is itself the path or web address to open. An element of
    // another type that isn't in a container is left alone, without a message.
    if (DString error;
        call.element->Tipo() == OBJ_Shape && !Ejecuta_Archivo_Externo(call.element->nombre, error))
        ShowMessage(error, MB_Error);
}

// Of a track: those of its selected point, else of that point's section.
TContenedor* AttachmentsMeant(Call call) {
    // Without a track or a selected point, the element's own container counts. A point's container
    // that exists but is empty gives way to the section as well: if point 120 has no files and its
    // section starts at point 100, the files come from point 100's section data. The result may be
    // null.
    TVolGPS* const track = TrackOf(call);
    const int point = PointOf(call);
    if (!track || point < 0) return call.element->GetContenedor(-1);
    TContenedor* const own = track->GetContenedor(point);
    if (own && own->fitxers.Numero()) return own;
    const TDatosTramoTrack* section = track->puntos[track->Punto_Inicio_Tramo(point)].DatosTramo();
    return section ? section->Contenedor.get() : nullptr;
}

// The parameter names one of the files; "-2" is the only one that isn't a logo.
void Click_Command_Pupup_Vistas_EjecutaAsociado(CommandCall& call) {
    TContenedor* const attached = AttachmentsMeant(call);
    if (!attached) return;
    // The name is looked up before the number is tried. When neither finds a file, which includes
    // an empty parameter, all files of the container are run.
    const TFitxCont* file = *call.param ? attached->F_Busca_Fichero(call.param) : nullptr;
    if (!file && std::atoi(call.param) == FILES_WithoutSounds) file = attached->F_Busca_Unico_Para_Play();
    Run(call.view, *attached, file ? attached->fitxers.Busca_Numero(file) : FILES_All);
}

// What the command is about: the element, or the one whose files a panel shows.
TElementoGPS* OwnerOf(Call call) {
    // A panel's container isn't what gets changed or listed, but the element it belongs to. That
    // parent can be null, so callers test the result.
    TElementoGPS* const e = call.element;
    return dynamic_cast<TContenedorManager*>(e) || dynamic_cast<TContenedor*>(e) ? e->GetPadre() : e;
}

// Serves as the state of the menu rows and again as a gate inside the handlers, before they ask
// for a file or write one.
CommandState TakesAttachments(Call call) {
    TElementoGPS* const owner = OwnerOf(call);
    if (!owner || owner->EsSoloLectura()) return {false};
    return {std::ranges::count(std::array{OBJ_Waypoint, OBJ_WaypointFile, OBJ_Route, OBJ_Track,
                                          OBJ_TrackPoint, OBJ_TrackSection},
                               owner->Tipo()) > 0};
}

void Attach(TVisor_VarnoGPS& view, TElementoGPS& owner, const TStringNomFitx& file) {
    // The function tells ChangeElement whether anything was changed: a file that is attached
    // already gives false and leaves the element unmodified. The container is fetched again after
    // its creation, because there may still be none.
    ChangeElement(view, owner, [&] {
        if (!owner.GetContenedor(-1)) owner.CreateContenedor(nullptr);
        TContenedor* const attached = owner.GetContenedor(-1);
        if (!attached || attached->F_Busca_Fichero(file)) return false;
        attached->Anyade_Archivo(file, nullptr, TipoCont_Default);
        owner.TeModifique();
        return true;
    });
}

void Click_Command_Contenedor_Anyadir(CommandCall& call) {
    // Held as a RefElemento because the element can vanish while the file dialog is open. That is
    // why `owner` is tested last, after the dialog has closed.
    const RefElemento owner = OwnerOf(call);
    TStringNomFitx file = call.param;
    if (TakesAttachments(call).enabled &&
        (*call.param || Get_Nombre_Archivo(TA_Cualquiera, file, GNA_Abrir, TitleOf(call))) && owner)
        Attach(call.view, *owner, file);
}

void Click_Command_Contenedor_List_All(CommandCall& call) {
    TElementoGPS* const owner = OwnerOf(call);
    if (!owner) return;
    VectorS<TStringNomFitx> own, attached;
    owner->Lista_Todos_Archivos(own, attached);
    // "Nothing is attached."
    if (!attached.Numero()) return void(ShowMessage(PtrIdiomaDef->Menu[21615], MB_Ok));
    TContenedorManager& list = *TContenedorManager::GetGlobalContenedorManager2();
    // This list is shared by all calls, so it is emptied first; otherwise the files of the element
    // listed before would still be in it.
    list.own.fitxers.Vacia();
    for (const TStringNomFitx& file : attached) list.own.Anyade_Archivo(file, nullptr, TipoCont_Default);
    call.view.Muestra_Propiedades(&list, true);
}

// ---- Pages

bool IsPage(const TElementoGPS* e) {
    return e && e->Tipo() == OBJ_AttachedFile &&
           (e->nombre.es_extension("html") || e->nombre.es_extension("htm") ||
            e->nombre.es_extension("xhtml"));
}

void EditPage(const TStringNomFitx& file, TElementoGPS* owner) {
    if (MainWindow) TCFrame_Edit_html::Open(MainWindow->Frames(), file, owner);
}

void Click_Command_Contenedor_EditPagina(CommandCall& call) {
    if (IsPage(call.element)) EditPage(call.element->nombre, call.element->GetPadre());
}

// A page that is there already is attached as it is.
void Click_Command_Contenedor_NuevaPagina(CommandCall& call) {
    const RefElemento owner = OwnerOf(call);
    TStringNomFitx file = *call.param ? call.param : "page.html";
    if (!TakesAttachments(call).enabled ||
        (!*call.param && !Get_Nombre_Archivo(TA_Html, file, GNA_Guardar, TitleOf(call))) || !owner)
        return;
    // Reaching the end of this block means that the page was written and closed without an error.
    // A failed opening skips the close, and a failure in either step shows its text and returns,
    // so that no broken page gets attached.
    if (!TFitxUtils::Verifica_Existencia_Archivo(file)) {
        TFicheroZKV page;
        DString error;
        if (page.Abre(file, TFicheroZKV::MF_Write | TFicheroZKV::MF_Text, &error))
            page.fprintf("<html><body></body></html>\n");
        if (!page.Abierto() || !page.CierraEx(true, &error)) return void(ShowMessage(error, MB_Error));
    }
    Attach(call.view, *owner, file);
    // The editor opens even if Attach found the page attached already.
    EditPage(file, owner);
}

}  // namespace

// Each row ties a command to its handler and, where there is one, to the function that gives its
// state. Handlers without such a function have to cope with unsuitable elements themselves.
CommandRows AttachmentCommands() {
    return {
        {CMD_OpenAttachment, TABLE_Element, Click_Command_Contenedor_Ejecuta},
        {CMD_OpenElement, TABLE_Element, Click_Command_Pupup_Vistas_EjecutaAsociado},
        {CMD_AttachFile, TABLE_Element, Click_Command_Contenedor_Anyadir, TakesAttachments},
        {CMD_AllAttachments, TABLE_Element, Click_Command_Contenedor_List_All},
        {CMD_EditPage, TABLE_AnyElement, Click_Command_Contenedor_EditPagina,
         [](Call call) { return CommandState{IsPage(call.element)}; }},
        {CMD_NewPage, TABLE_AnyElement, Click_Command_Contenedor_NuevaPagina, TakesAttachments},
    };
}
