/*
 * Lists the fields of one element as rows and writes back what the user types, ticks, drops or
 * clears. Actu_Propiedades rebuilds it all from `elemento`: first the rows, then the bar with the
 * neighbours, then a repaint; a new element, an edit and a new position all end there. The mouse
 * goes to the table first, which tells what was hit, and the code here makes an edit, a folding or
 * an opened link of it. Rows refer to elements, so a change of element goes through ReInit, which
 * ends the edit box and empties the table before anything is read.
 */
#include "frames/properties/TCFrame_Propiedades.h"

#include "base/Platform.h"
#include "base/System.h"
#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/fields/FieldHooks.h"
#include "elements/fields/Fields.h"
#include "files/markup/HtmlText.h"
#include "frames/properties/ElementEditing.h"
#include "frames/properties/TFrame_Propiedades.h"
#include "frames/shell/MainWindow.h"
#include "net/http/HttpTransfer.h"
#include "online/WebLinks.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "vcl/input/DragAndDrop.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/clipboard/TClipboardObjsVarno.h"
#include "view/commands/Web.h"
#include "view/tools/TLineaMedicionDistancia.h"

namespace {

// Truth values come as a double. Anything above one half is ticked, so 1 is and 0 isn't, with no
// exact comparison.
constexpr double kTrueValue = 0.5;

// A value is no command: the desktop gets only pages and mail. Files and the like are opened as links are,
// which start no program unasked.
void OpenAddress(TVisor_VarnoGPS* view, DString url) {
    // Blanks go first, because the tests below look at how the text begins. A value of blanks
    // alone then opens nothing.
    url.Saca_EspaciosTabs_AntesDespues();
    if (!url.strlen()) return;
    // The inner call runs first. The test for "mailto:" below tells capitals from small letters,
    // so the scheme must have its final form by then.
    url = WithWebScheme(WithSmallScheme(url));
    // Without a view, an address that is neither a page nor mail opens nothing, as OpenLink needs
    // one.
    if (IsWebAddress(url.View()))
        Mac_ExecuteTask("", url, false);
    else if (url.View().starts_with("mailto:"))
        Mac_ExecuteTask("", PlainMail(url), false);
    else if (view)
        OpenLink(*view, url);
}

// Takes the user's documents folder off a path. It works on a copy, so a path that lies elsewhere,
// or an unknown folder, leaves `path` as it was.
void Abbreviate(DString& path) {
    TStringNomFitx shortened(path);
    DString docs;
    Config->GetDirMyDocs(docs);
    if (docs.strlen() && shortened.Resta_Path(docs)) path = shortened;
}

}  // namespace

TCFrame_Propiedades::~TCFrame_Propiedades() {
    // The callback holds `this` and would fill the table again if the editor reported a change
    // while the panel is being destroyed, so it goes before the frame does.
    editor.onChange = nullptr;
    // The frame's destructor sets `frame` to null through its reference to this panel. If the
    // frame went earlier, the pointer is null already and nothing is deleted twice.
    delete frame;  // while what it refers to is still here
}

void TCFrame_Propiedades::Construct() {
    const DString open = Config->Campos.Campos_Expandidos_Props.d_str();
    expanded_ << open;
    // Empty means that no folding was ever stored, and only then are the usual groups opened. Once
    // the user has closed every group the setting is ",", which has length 1 and is left alone.
    if (!open.strlen()) {
        // A negative number means that the name isn't registered; the fixed field number then
        // takes its place.
        const int general = BuscaCampoRegistrado("WPT:general");
        for (const int field : {188, general >= 0 ? general : 732, 2345, 2346})
            expanded_.Anyade(TEnumCampo(field));
    }
    // An edit reads all rows again, not just its own, so values that depend on it follow.
    editor.onChange = [this] { Actu_Propiedades(); };
    frame = new TFrame_Propiedades(this, *this);
    Actu_Propiedades();
}

TFrame* TCFrame_Propiedades::GetFrame() { return frame; }
void TCFrame_Propiedades::GetTitle(DString& title) { NomComanda(CMD_Properties, title); }

void TCFrame_Propiedades::Init(TElementoGPS* e, TVisor_VarnoGPS* v, bool own) {
    visor = v;
    own_ = own;
    ReInit(e);
}

void TCFrame_Propiedades::ReInit(TElementoGPS* e) {
    // For the same element the edit box, the selected row and the scroll position stay. This is
    // also the way to refresh, and null for null is fine.
    if (e == elemento) return Actu_Propiedades();
    // Comes first, while `elemento` and the rows still belong to what is being edited. If ending
    // stores a value, onChange still reads the right element.
    EndEditors();
    elemento = e;
    // Emptied before Actu_Propiedades notes selection and scroll position, so that the old
    // element's place isn't carried over to the new one.
    table.Clear();
    Actu_Propiedades();
}

void TCFrame_Propiedades::EscapeCloses(wxWindow& form) {
    // The hook sees a key before the focused control does, so Escape works wherever the focus is.
    // During an edit it is passed on and reaches the box instead. Other keys must be skipped, or
    // no control would get them. The handler holds both the panel and the form, so neither may go
    // while it can still be called.
    form.Bind(wxEVT_CHAR_HOOK, [this, &form](wxKeyEvent& e) {
        const bool leave = e.GetKeyCode() == WXK_ESCAPE && !e.HasAnyModifiers() && !editor.IsActive();
        leave ? void(form.Close()) : e.Skip();
    });
}

// ---- What happens in the window

void TCFrame_Propiedades::Datos_Modificados(TElementoGPS*, EFlgaDatosModificados) {
    // What was removed may live on in the undo store.
    const TElementoGPS* e = elemento;
    // Only for these kinds does a missing parent mean that the element was taken out. Others may
    // be shown without one, so they are judged by the tests below or stay.
    const bool removable =
        e && (e->Tipo() == OBJ_Waypoint || e->Tipo() == OBJ_WaypointFile || e->Tipo() == OBJ_Track ||
              e->Tipo() == OBJ_Route || e->Tipo() == OBJ_ElementSet || e->Tipo() == OBJ_Map ||
              e->Tipo() == OBJ_ElevationModel || e->Tipo() == OBJ_Photo || e->Tipo() == OBJ_PhotoFolder ||
              e->Tipo() == OBJ_Friend || e->Tipo() == OBJ_FriendMessage);
    const auto* several = dynamic_cast<const TElementoGPSMultipleProps*>(e);
    const auto* measured = dynamic_cast<const TLineaMedicionDistancia*>(e);
    // Gone is also a multiple selection that has become empty, and a measured line that is idle
    // again.
    const bool gone = !e || (removable && !e->padre) || (several && !several->elems.Numero()) ||
                      (measured && measured->state == TLineaMedicionDistancia::Idle);
    // An element given as its own stays even without a parent. ReInit with the same element only
    // reads its values again.
    if (!gone || own_) return ReInit(elemento);
    ReInit(nullptr);
    // A tool or a command may have shown it while something else was selected, and still is.
    if (TElementoGPS* const selected = visor ? visor->GetObjetoSeleccionado() : nullptr)
        Set_Seleccionado(*selected, -1);
}

// A friend's message leaves the former element on show; the panel isn't emptied for it.
void TCFrame_Propiedades::Set_Seleccionado(TElementoGPS& e, long long) {
    if (!own_ && e.Tipo() != OBJ_FriendMessage) ReInit(&e);  // which has no properties
}

// One element stays, as after a click on free ground of the map. A line that is edited there would be taken
// for the clicked one, and the multiple selection is empty.
void TCFrame_Propiedades::NothingSelected() {
    if (own_ || !elemento) return;
    if (elemento->Tipo() == OBJ_Polyline || elemento->Tipo() == OBJ_Multiple) ReInit(nullptr);
}

void TCFrame_Propiedades::InvalidateAll(const TTipoInvalidate*) {
    if (frame) frame->Actualiza();
}

void TCFrame_Propiedades::NewPosition() {
    constexpr double kBetweenReadingsOfTrackMs = 5000;
    TElementoGPS* const e = elemento;
    const auto* const track = dynamic_cast<TVolGPS*>(e);
    const bool isRecorded = track && track->datos_movil;
    const bool live = e && (e->Tipo() == OBJ_Mobile || e->Tipo() == OBJ_Navigation_Preview ||
                            e->Tipo() == OBJ_Waypoint);  // tells its distance from here
    // Not during an edit: reading again empties the table, and the row under the box would go with
    // it.
    if (!(live || isRecorded) || editor.IsActive()) return;
    // A track being recorded is read at most every five seconds: after a reading at 10000 ms a
    // position at 12000 is passed over, one at 15000 is not. The other kinds are read at each
    // position.
    if (isRecorded && GetTickCountAdvD() - liveReadAt_ < kBetweenReadingsOfTrackMs) return;
    liveReadAt_ = GetTickCountAdvD();
    Actu_Propiedades();
}

// ---- Rows

bool TCFrame_Propiedades::Retorna_Val_Campo_Global(TElementoGPS& e, TEnumCampo field, TValCampo& val) {
    // False also where a value was read but isn't `comun`. `val` is filled in that case too, and
    // FillRow and the web page use its text whatever the answer is.
    return e.Retorna_Val_Campo_Global1(field, val, false, true) && val.comun;
}

void TCFrame_Propiedades::Actu_Propiedades(int field) {
    // Scroll position and selection are noted before Clear. The selection is kept as a field
    // number, not as a row index, so it survives rows that come or go above it.
    const int scroll = table.scroll;
    const TEnumCampo selected = field >= 0 ? TEnumCampo(field) : table.GetSelected();
    table.Clear();
    if (TElementoGPS* e = elemento) {
        TCampos fields;
        e->Obten_Campos_Props(fields);
        e->InflaSubCampos(fields);
        Anyade_Campos(fields, 0, *e);
        table.Done();
        if (selected >= 0) table.SetSelected(selected);
        // Set after the selection, so the old place wins. If the table has become shorter, the
        // frame's UpdateScroll brings it back into range after the next paint.
        table.scroll = scroll;
    }
    UpdateNav();
    if (frame) frame->Actualiza();
}

// Adds rows depth first: a field, then its subfields, then the fields of the element it refers to.
// That order and `level` are what make the groups.
void TCFrame_Propiedades::Anyade_Campos(const TCampos& fields, int level, TElementoGPS& e) {
    constexpr int kMaxLevel = 10;  // elements may refer to each other
    for (const TDatosCampo& d : fields) {
        // A field that isn't visible takes its subfields with it.
        if (!e.Campo_Global_Visible(d.campo)) continue;
        TPropertyItemZKV& row = table.AddItem(level);
        // Filled at once, and not touched after the calls below, which add more rows to the same
        // table.
        FillRow(row, d, e);
        // A row at level 10 is still added, but nothing below it. Two elements that refer to each
        // other therefore end here.
        if (level >= kMaxLevel) continue;
        if (d.subcampos) Anyade_Campos(*d.subcampos, level + 1, e);
        // The test against `e` stops an element that stands for itself. Rows added from `sub`
        // carry it as their element, so an edit there is written to it and not to the one shown.
        if (TElementoGPS* sub = standIns_.Of(e, d.campo); sub && sub != &e) {
            TCampos theirs;
            sub->Obten_Campos_Props(theirs);
            sub->InflaSubCampos(theirs);
            Anyade_Campos(theirs, level + 1, *sub);
        }
    }
}

void TCFrame_Propiedades::FillRow(TPropertyItemZKV& row, const TDatosCampo& d, TElementoGPS& e) {
    row.campo = d.campo;
    row.elemento = &e;
    if (d.etiqueta.strlen())
        row.nombre = d.etiqueta;
    else
        Nombre_Campo(d.campo, row.nombre, 1);
    Hint_Campo(d.campo, row.hint);
    DString usual;
    Nombre_Campo_Ex(d.campo, usual, false);
    if (row.hint == usual) row.hint = "";  // which the row's own name may differ from
    AlturaProps_Campo(d.campo, row.rowHeight, row.lineHeight);
    TValCampo val;
    row.hasValue = Retorna_Val_Campo_Global(e, d.campo, val);
    // A map that shows at all scales has no number here, but says so.
    if (d.campo == CAMPO_MapShowFromScale || d.campo == CAMPO_MapShowUpToScale) row.hasValue = val.comun;
    row.valor = val.texto;
    row.editable = e.Campo_Global_Editable(d.campo) && TPropertyEditorZKV::HasEditor(e, d.campo);
    row.expandido = expanded_.Busca(d.campo) >= 0;
    // There must be something to remove, be it text, picture or object, and the element must allow
    // it.
    row.deletable = (val.texto.strlen() || val.dib || val.objeto) && e.PropiedadDeleteable(d.campo);
    // Nothing is captured: the element comes as an argument at each call. PintaPropiedad takes the
    // colours by reference, hence the copies.
    if (row.hasValue && e.HayPintaPropiedad(d.campo))
        row.paint = [](TEnumCampo field, TElementoGPS* from, IDC& dc, const TRectIG& r,
                       const TColorIG& background, const TColorIG& ink) {
            TColorIG f = background, t = ink;
            if (from) from->PintaPropiedad(dc, r, f, t, field, nullptr, true);
        };
    // A set of symbols is chosen by its number, but is a file.
    switch (d.campo == CAMPO_MapIconSet ? MAG_FileName : e.Magnitud_Campo(d.campo)) {
        // 1 is ticked, 2 is not. 0 stays for rows without a box, so `row->check` alone tells
        // whether there is one.
        case MAG_Boolean:
            row.check = val.valor > kTrueValue ? 1 : 2;
            break;
        case MAG_CommandField:
            row.button = true;
            break;
        // The full text is kept only if something was cut off; a path outside the documents folder
        // needs no second one.
        case MAG_Path:
            row.shownText = val.texto;
            Abbreviate(row.shownText);
            if (row.shownText != val.texto) row.fullText = val.texto;
            break;
        case MAG_FileName:
            // A web address keeps its whole text, since its last part alone wouldn't tell where it
            // leads.
            if (val.texto.strncmp("http://") == 0 || val.texto.strncmp("https://") == 0) break;
            row.fullText = val.texto;
            row.shownText = TStringNomFitx(val.texto).nom_fitx_ext();
            break;
        case MAG_Icon3D:  // without one of its own, the usual one
            if (FieldHooks.Icon3D)
                row.shownText = CacheBMP->ShownName(val.texto, FieldHooks.Icon3D(val.texto));
            break;
        // Hidden text goes on into the next case and gets `enlace` as plain text does.
        case MAG_EncryptedText:
            row.hidden = 1;
            [[fallthrough]];
        case MAG_Text:
            row.enlace = true;
            break;
        case MAG_Void:
            row.title = true;
            break;
        // Markup is taken out of the shown text only. `valor` keeps it, and a click on a link
        // reads it there.
        default:
            row.shownText = TextOfHtml(val.texto);
            break;
    }
}

// ---- The elements beside this one

static int Siblings(TElementoGPS* e, VectorP<TElementoGPS>& list) {  // its place among them, -1: none
    // Without an element or a parent the list stays empty and the answer is -1.
    TElementoGPS* parent = e ? e->GetPadre() : nullptr;
    if (parent) parent->ObtenHijos_Adv(list, nullptr);
    return list.Busca_Numero(e);
}

void TCFrame_Propiedades::UpdateNav() {
    nav.Clear();
    TElementoGPS* e = elemento;
    if (!e) return;
    e->Nom__Elemento(nav.nombre);
    VectorP<TElementoGPS> siblings(100, 100, false);
    const int i = Siblings(e, siblings);
    // The bar counts from 1: the third of five has i = 2 and gives 3 of 5. An element that isn't
    // among its siblings gives 0 of 1.
    nav.SetNav(i + 1, i < 0 ? 1 : siblings.Numero());
}

void TCFrame_Propiedades::OtherElement(int step) {
    VectorP<TElementoGPS> siblings(100, 100, false);
    const int i = Siblings(elemento, siblings);
    // There is no going round: a step back from the first asks for place -1, which doesn't exist,
    // and nothing happens.
    if (i < 0 || !siblings.Existe(i + step)) return;
    TElementoGPS* other = &siblings[i + step];
    ReInit(other);
    // A panel with its own element leaves the window's selection alone and only tells its owner.
    // Otherwise the element is selected after ReInit, so a Set_Seleccionado that follows finds it
    // already shown.
    if (!own_) return SelectObject(other);
    if (onOtherElement) onOtherElement(*other);
}

// ---- Mouse

void TCFrame_Propiedades::OnMouseDown(const TPointIG& p, int) {
    // Before the table looks for the row: ending an edit can rebuild the rows through onChange.
    EndEditors();
    TEnumCampo field;
    int expand;
    const bool repaint = table.MouseDown(p, field, expand);
    // Above 0 the click opened the group, below 0 it closed it, and 0 means no folding, so nothing
    // is stored.
    if (expand) KeepFolding(field, expand > 0);
    if (repaint) frame->Invalidate2();
}

void TCFrame_Propiedades::KeepFolding(TEnumCampo group, bool open) {
    // Removed in either case, so a group that is opened again isn't listed twice.
    expanded_.Elimina(group);
    if (open) expanded_.Anyade(group);
    DString all;
    expanded_ >> all;
    // The comma stands for "all closed", because Construct takes an empty setting for a first
    // start.
    Config->Campos.Campos_Expandidos_Props = all.strlen() ? all : DString(",");
}

bool TCFrame_Propiedades::FoldSelected(int expand) {
    // Callers build on this answer: the left arrow goes up a row when there was nothing to close.
    if (!table.Fold(expand)) return false;
    KeepFolding(table.GetSelected(), table.Selected()->expandido);
    frame->Invalidate2();
    return true;
}

void TCFrame_Propiedades::OnMouseMove(const TPointIG& p, bool pressed) {
    int cursor = 0;
    if (table.MouseMove(p, pressed, cursor)) frame->Invalidate2();
    frame->SetCursorShape(cursor);
}

void TCFrame_Propiedades::OnMouseUp(const TPointIG& p, int button) {
    TEnumCampo field;
    int action;
    // The table hears of each button, but only the left one acts. RowAt and the row's menu use
    // button 2 to select a row without ticking or opening anything.
    if (table.MouseUp(p, field, action)) frame->Invalidate2();
    const TPropertyItemZKV* row = table.Selected();
    if (button != 1 || !row) return;
    // Turns the tick over: 1 becomes the value 0, and 2 becomes 1.
    if (action == AP_Check)
        ChangeValue(TValCampo(row->check == 1 ? 0 : 1, "", nullptr));
    else if (action == AP_Edit)
        frame->Start_Editor(0);
    else if (action == AP_Choose && row->elemento && TPropertyEditorZKV::HasList(*row->elemento, field))
        frame->Start_Editor(0);
    else if (action == AP_Fold)
        FoldSelected(0);
    else if (action == AP_Delete)
        ClearValue();
    else if (action == AP_Link)
        OpenAddress(visor, row->elemento ? LinkOf(*row->elemento, row->valor) : row->valor);
}

void TCFrame_Propiedades::OnMouseDblClk() {
    const TPropertyItemZKV* row = table.Selected();
    if (!row) return;
    // A tick that can't be edited goes on to Start_Editor, which tells the user if the element is
    // read-only.
    if (row->editable && row->check)
        ChangeValue(TValCampo(row->check == 1 ? 0 : 1, "", nullptr));
    else
        frame->Start_Editor(0);
}

void TCFrame_Propiedades::OnMouseLeave() {
    if (table.MouseLeave()) frame->Invalidate2();
}

bool TCFrame_Propiedades::OnMouseWheel(int turn) {
    // The box wouldn't move with the rows, so the table stands still during an edit. The turn
    // still counts as used.
    if (editor.IsActive()) return true;
    if (table.MouseWheel(-turn)) frame->Actualiza();
    return true;
}

// Writes the selected row's field.
void TCFrame_Propiedades::ChangeValue(TValCampo val) {
    const TPropertyItemZKV* row = table.Selected();
    TElementoGPS* e = row ? row->elemento : nullptr;
    // This also does the work of a null test: without a row it gets a null element, and the lines
    // below use both without asking.
    if (!TPropertyEditorZKV::Verifica_Elem_Modificable(e, row ? row->campo : TEnumCampo{})) return;
    // A tick comes as a number without text; the field is given "1" or "0" as well.
    if (val.texto.strlen() == 0 && row->check) val.texto << int(val.valor);
    Modifica_Campo_Global3(*e, row->campo, val);
    // Rebuilds the rows, so `row` is not to be used after this.
    Actu_Propiedades();
}

void TCFrame_Propiedades::ClearValue() {
    if (const TPropertyItemZKV* row = table.Selected(); row && row->deletable) ChangeValue({});
}

TElementoGPS* TCFrame_Propiedades::GetElem2() const {
    const TPropertyItemZKV* row = table.Selected();
    TElementoGPS* e = row ? row->elemento : nullptr;
    return e && e->Campo_Global_Editable(row->campo) ? e : nullptr;  // also where there is no editor
}

// ---- What is dropped on a row becomes its value

bool TCFrame_Propiedades::DragOver(TDragDropDataZKV& data) {
    data.accept = elemento && !data.source;
    return data.accept;
}

bool TCFrame_Propiedades::DropFiles(TDragDropDataZKV& data) {
    const DString text = data.files.Numero() ? DString(data.files[0]) : data.text;
    // RowAt comes last because it also selects the row under the mouse, and GetElem2 and
    // GetSelCampo below answer for that row. Of several files only the first counts.
    if (!elemento || data.source || !text.strlen() || frame->RowAt({data.X, data.Y}) < 0) return false;
    TElementoGPS* e = GetElem2();
    if (e) editor.PasteStr(*e, GetSelCampo(), text);
    return e;
}

// ---- Commands

bool TCFrame_Propiedades::IsMine() const {
    // Walks up from the focused window, so the edit box counts as part of the panel if it lies
    // inside. False without an element, which lets the commands use `elemento` unasked.
    for (const wxWindow* w = wxWindow::FindFocus(); w; w = w->GetParent())
        if (w == this) return elemento;
    return false;
}

int TCFrame_Propiedades::GetCommandState(int id, const char*) {
    // -1 means that the command isn't the panel's and another may answer. 0 or more is an answer,
    // even for a command that is visible but not active.
    if (!IsMine()) return -1;
    switch (id) {
        case CMD_Paste:
            return CommandVisible |
                   (GetElem2() && visor && visor->Tool<TClipboardObjsVarno>().Paste_Enabled_Text()
                        ? CommandActive
                        : 0);
        case CMD_MakeDefault:
            return CommandVisible | (elemento->PuedePredeterminar() ? CommandActive : 0);
        case kActionSaveAsWebPage:
        case CMD_Copy:
        case kActionCopyValue:
        case CMD_ShowInFileBrowser:
            return CommandVisible | CommandActive;
        default:
            return -1;
    }
}

bool TCFrame_Propiedades::Ejecuta_Comanda(int id, const char*) {
    // During an edit the commands are turned down, so Copy and Paste don't act on the row while
    // its text is being typed.
    if (!IsMine() || editor.IsActive()) return false;
    switch (id) {
        case kActionSaveAsWebPage:
            frame->MenuExportWEBClick();
            return true;
        case CMD_Copy:
        case kActionCopyValue:
            frame->MenuCopyClick();
            return true;
        case CMD_Paste:
            frame->MenuPasteClick();
            return true;
        case CMD_ShowInFileBrowser:
            frame->MenuViewExplorerClick();
            return true;
        case CMD_MakeDefault:
            elemento->Predeterminar();
            Modificado_Objetos(elemento);
            return true;
        default:
            return false;
    }
}
