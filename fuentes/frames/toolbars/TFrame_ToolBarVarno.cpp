/*
 * Turns sets of commands into bars of buttons and carries out what is chosen on them. Crea_Botones
 * fills a bar with buttons, separators and embedded controls, RevisaHeight passes on the room they
 * need, and Actu_Tool fetches the states. Geometry, hit tests and drawing are left to the bars
 * object; the mouse handlers turn its answers into a command, a menu or a repeating timer. A
 * command or menu may destroy the toolbar while it runs, so what follows one first checks a weak
 * reference.
 */
#include "frames/toolbars/TFrame_ToolBarVarno.h"

#include <wx/menu.h>

#include "base/Platform.h"
#include "canvas/TSkinVarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "drawing/IDCPaintBox.h"
#include "elements/filetypes/FileTypes.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/shell/Menus.h"
#include "frames/shell/TGestorFormsPpal.h"
#include "frames/toolbars/TFrame_Combo_Escala.h"
#include "frames/toolbars/TFrame_EditSearchButton.h"
#include "settings/TConfig.h"
#include "vcl/TTimer.h"
#include "vcl/forms/AutoLayout.h"
#include "vcl/input/DragAndDrop.h"
#include "vcl/input/KeyCodes.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/toolkit/DesktopTheme.h"
#include "view/WindowCallbacks.h"

namespace {

constexpr int kBarMargins = 4, kUndoWatchMs = 1000, kAlignClient = 5;

// Makes a button's name from a menu's: language ids are replaced first, then a final "..." goes
// and the first letter becomes a capital, so "open map..." gives "Open map".
DString NameOf(const TItemComanda& item) {
    DString name = item.Nombre();
    TIdiomaDef::Sustituye_Id_Idioma(name);
    wxString text = name;
    if (text.EndsWith("...")) text.RemoveLast(3);
    return DString(text.Left(1).Upper() + text.Mid(1));
}

// The first shortcut with the same command and parameter, in brackets and led by two spaces so
// that it can be appended to a hint; empty when there is none.
DString KeyOf(const TItemComanda& item) {
    for (const TItemComanda& key : CjtoComandas_Teclas)
        if (key.id == item.id && key.key && key.param == item.param)
            return DString("  (") << ShortCutToText(key.key) << ")";
    return {};
}

// These have no action of their own: a press opens their submenu, and without one they are
// disabled.
bool IsOnlyMenu(int command) { return command <= 0 || command == CMD_RecentFiles; }

// Returned by value, so a menu that is open doesn't depend on the button it came from. The recent
// files are looked up at each call.
TVectorComandas SubmenuOf(const TItemComanda& item) {
    if (item.submenu) return *item.submenu;
    TVectorComandas menu;
    if (item.id == CMD_RecentFiles) ObtenSubMenu_Boton(item.id, item.param, menu);
    return menu;
}

}  // namespace

TFrame_ToolBarVarno::TFrame_ToolBarVarno(TControl* parent) : TFrame(parent) {
    // DeclareControls sets PaintBox and the timer, so nothing may use them before this call.
    Create_wx(parent);
    Align = kAlignClient;
    UseSkinColors();
    // The second of two quick clicks is a press like the first.
    PaintBox->Bind(wxEVT_LEFT_DCLICK, [this](wxMouseEvent& e) { PaintBox->DoOnMouseDown(e); });
    // When a dialog opens, nothing else tells that the mouse has left.
    if (wxWindow* const window = wxGetTopLevelParent(this))
        window->Bind(wxEVT_ACTIVATE, &TFrame_ToolBarVarno::WindowActivated, this);
}

// The delayed undo check would otherwise run on a destroyed toolbar. The binding on the top window
// needs no such care, as wxWidgets drops it together with its handler object.
TFrame_ToolBarVarno::~TFrame_ToolBarVarno() { CancelPostExecuteF(); }

void TFrame_ToolBarVarno::DeclareControls() {
    Find(PaintBox, "PaintBox");
    Find(TimerComandaPulsada, "TimerComandaPulsada");
    DeclareEventVCL(&TFrame_ToolBarVarno::PaintBoxPaint, "TFrame_ToolBarVarno::PaintBoxPaint");
    DeclareEventVCL(&TFrame_ToolBarVarno::PaintBoxMouseDown, "TFrame_ToolBarVarno::PaintBoxMouseDown");
    DeclareEventVCL(&TFrame_ToolBarVarno::PaintBoxMouseUp, "TFrame_ToolBarVarno::PaintBoxMouseUp");
    DeclareEventVCL(&TFrame_ToolBarVarno::PaintBoxMouseMove, "TFrame_ToolBarVarno::PaintBoxMouseMove");
    DeclareEventVCL(&TFrame_ToolBarVarno::PaintBoxMouseLeave, "TFrame_ToolBarVarno::PaintBoxMouseLeave");
    DeclareEventVCL(&TFrame_ToolBarVarno::PaintBoxContextPopup, "TFrame_ToolBarVarno::PaintBoxContextPopup");
    DeclareEventVCL(&TFrame_ToolBarVarno::PaintBoxDragOver, "TFrame_ToolBarVarno::PaintBoxDragOver");
    DeclareEventVCL(&TFrame_ToolBarVarno::PaintBoxDragDrop, "TFrame_ToolBarVarno::PaintBoxDragDrop");
    DeclareEventVCL(&TFrame_ToolBarVarno::TimerComandaPulsadaTimer,
                    "TFrame_ToolBarVarno::TimerComandaPulsadaTimer");
}

// ---- Building

void TFrame_ToolBarVarno::Crea_Botones(int index, int kind, const TVectorComandas* set, TVisor_VarnoGPS* view,
                                       int buttonHeight, bool captions, bool visible) {
    // Set before the buttons are made, because both NewFrame and Actu_Tool read it.
    view_ = view;
    TToolBarZKV& bar = bars.Get(index);
    bar.Clear();
    // Also set before the buttons, whose icons and frames are fitted to it. Unscaled, the default
    // 24 gives a bar of 28.
    bar.height = ScaledForText(buttonHeight) + kBarMargins;
    bar.showCaptions = captions;
    bar.kind = kind;
    bar.visible = visible;
    if (!set) set = GetVectorComandas_porTipo(kind);
    if (set)
        for (const TItemComanda& item : *set) AddToolCommand(bar, item);
    // Only once all names are there, since each short form must differ from the others on the bar.
    if (bars.vertical) bar.ShortenCaptions();
    for (const auto& button : bar.buttons) Actu_Tool(*button);
    RevisaHeight();
}

void TFrame_ToolBarVarno::AddToolCommand(TToolBarZKV& bar, const TItemComanda& item) {
    if (item.id == CMD_Separator) return bar.AddSeparator();
    if (TFrame* frame = NewFrame(item.id)) return void(bar.AddFrame(frame, item));
    // The key is appended to the hint alone; a caption was already copied from the bare name. An
    // empty list of recent files gives a button without an arrow, which Actu_Tool then disables.
    bar.AddControl(NameOf(item), item, SubmenuOf(item).Numero() > 0).hint << KeyOf(item);
}

// Null: the command is a plain button.
TFrame* TFrame_ToolBarVarno::NewFrame(int command) {
    if (command == CMD_Search) return new TFrame_EditSearchButton(PaintBox, view_);
    if (command != CMD_ScaleBox) return nullptr;
    auto* box = new TFrame_Combo_Escala(PaintBox, bars);
    // onScale is read when a scale is chosen, so the owner may set it after the bars are built.
    box->onChange = [this](float scale) { onScale ? onScale(scale) : void(); };
    return box;
}

// Measures the bars and passes their thickness to the first taker: onFit, a parent with a Layout,
// or the size of the parent (without one, of the toolbar itself). The length 0 means no limit, so
// nothing moves to the overflow menu here; painting arranges again with the real length.
void TFrame_ToolBarVarno::RevisaHeight() {
    IDC measuring;
    measuring.desktop_text = ToolkitText();
    bars.Arrange(measuring, 0);
    PaintBox->Invalidate();

    const int thickness = Thickness();
    if (onFit) return onFit(thickness);
    TControl* const parent = Parent;
    if (parent && HasLayout(*parent)) {
        Scale = 0;  // its sizes are pixels
        (bars.vertical ? DfmData.LeastWidth : DfmData.LeastHeight) = thickness;
        return RequestLayout(*this);
    }
    TControl& sized = parent ? *parent : *this;
    // Assigned only when it differs, which spares a resize.
    if (TwxvclRectV& size = bars.vertical ? sized.Width : sized.Height; size != thickness) size = thickness;
}

bool TFrame_ToolBarVarno::SetBarVisible(int bar, bool visible) {
    if (!bars.SetBarVisible(bar, visible)) return false;
    RevisaHeight();
    return true;
}

bool TFrame_ToolBarVarno::SetBarsVisible(std::initializer_list<bool> visible) {
    bool changed = false;
    // The |= evaluates every call, so all listed bars are set, and the layout is then done once.
    // {true, false} shows bar 0, hides bar 1 and leaves later ones as they are.
    for (int bar = 0; const bool shows : visible) changed |= bars.SetBarVisible(bar++, shows);
    if (changed) RevisaHeight();
    return changed;
}

void TFrame_ToolBarVarno::SetToolName(int bar, const char* caption) {
    bars.Get(bar).caption = caption;
    RevisaHeight();
}

void TFrame_ToolBarVarno::SetColors(TColorIG background, TColorIG text) {
    bars.SetColors(background, text);
    Refresh();
}

void TFrame_ToolBarVarno::UseSkinColors() {
    SkinVarnoGPS.Init(false);
    SetColors(SkinVarnoGPS[TSkinVarnoGPS::ToolBar_bk1], SkinVarnoGPS[TSkinVarnoGPS::TextWin]);
}

void TFrame_ToolBarVarno::SetComboEscala(double scale, double reference, const char* mapName) {
    for (TControl& child : PaintBox->ChildControls())
        if (auto* box = dynamic_cast<TFrame_Combo_Escala*>(&child))
            box->Set_Escala(scale, reference, mapName);
}

// ---- States

void TFrame_ToolBarVarno::Actu_Botones() {
    bool changed = false;
    // Actu_Tool comes before the test for visibility, so hidden bars keep their states current too
    // but cause no painting.
    for (const auto& bar : bars.bars)
        for (const auto& button : bar->buttons) changed |= Actu_Tool(*button) && bar->visible;
    if (changed) PaintBox->Invalidate();
}

// Asks the first source there is: the owner's onState, the program-wide Estado, then the view.
// Returns whether the button must be repainted; separators and frames have no state.
bool TFrame_ToolBarVarno::Actu_Tool(TToolButtonZKV& button) {
    if (button.kind != TToolButtonZKV::Button) return false;
    const TItemComanda& item = button.command;
    CommandState state;
    if (onState) {
        state = onState(item.id, item.param);
    } else if (TMenuVarnoGPSCreator::Estado) {
        const int bits = TMenuVarnoGPSCreator::Estado(item.id, item.param);
        state = {bool(bits & CommandActive), bool(bits & CommandTicked)};
    } else if (view_) {
        state = view_->Obten_Estado_Boton_2(item.id, item.param);
    }
    if (IsOnlyMenu(item.id)) state.enabled = button.hasSubmenu;
    const bool changed = button.enabled != state.enabled || button.checked != state.checked;
    button.enabled = state.enabled;
    button.checked = state.checked;
    // The undo check stands first because it also swaps the icon; after a true "changed" it would
    // be skipped.
    return (item.id == CMD_Undo && UpdateUndoButton(button)) || changed;
}

// It stands out while the last step is recent.
bool TFrame_ToolBarVarno::UpdateUndoButton(TToolButtonZKV& button) {
    if (!view_ || !view_->DatosC) return false;
    TUndoEditElementoGPS& undo = view_->Datos().undo;
    const TDibIG* const icon = undo.IsRecent() ? undo.GetBotIcon() : nullptr;
    // The flag allows one pending check at a time. While the step stays recent, each check asks
    // for the next a second later, so the icon returns to normal without any user action.
    if (icon && !std::exchange(watchingUndo_, true))
        PostExecuteF(&TFrame_ToolBarVarno::doUnStrongUndoBot, nullptr, kUndoWatchMs);
    return std::exchange(button.otherIcon, icon) != icon;
}

void TFrame_ToolBarVarno::doUnStrongUndoBot(void*) {
    // Cleared first, since Actu_Botones may need to start the next wait; the other way round the
    // checks would end after one round.
    watchingUndo_ = false;
    Actu_Botones();
}

void TFrame_ToolBarVarno::PaintBoxPaint(TvclObject*) {
    IDCPaintBox dc(PaintBox);
    bars.Pinta(dc);
    paints++;
}

// ---- Commands

// A copy: the command may build the bars anew, or close the toolbar's panel.
void TFrame_ToolBarVarno::Ejecuta_Comanda(TItemComanda command) {
    const wxWeakRef<wxWindow> alive = this;
    if (onCommand)
        onCommand(command.id, command.param);
    else if (TMenuVarnoGPSCreator::Ejecuta)
        TMenuVarnoGPSCreator::Ejecuta(command.id, command.param);
    else if (view_)
        view_->Ejecuta_Comanda_ObjD(command.id, command.param);
    // The command may have destroyed this toolbar, so no member may be touched before this test.
    if (!alive) return;
    Actu_Botones();
    ShowHint();
    if (view_) view_->Actu_Checks_Global();
}

// Starts the timer, or stops it with kNoCommand. Taking the time here makes the first run count
// from the press.
void TFrame_ToolBarVarno::EjecutaComandaRep(int command) {
    repeating_ = command;
    lastRepeat_ = GetTickCountAdvD();
    TimerComandaPulsada->Enabled = command != kNoCommand;
}

void TFrame_ToolBarVarno::TimerComandaPulsadaTimer(TvclObject*) {
    if (!wxGetMouseState().LeftIsDown()) return EjecutaComandaRep(kNoCommand);  // the release went elsewhere
    const double now = GetTickCountAdvD();
    // The ticks since the previous run, so a late timer gives a larger number: from 1000 to 1040
    // it is 40. The view gets at least 2.
    const int elapsed = int(now - std::exchange(lastRepeat_, now));
    if (onCommand)
        onCommand(repeating_, "");
    else if (view_)
        view_->Ejecuta_Comanda(repeating_, false, nullptr, std::max(elapsed, 2));
}

void TFrame_ToolBarVarno::ShowMenu(const TVectorComandas& menu, const TPointIG& at) {
    const wxWeakRef<wxWindow> alive = this;
    PaintBox->Hint = "";
    ExecContextMenu(PaintBox, this, menu, at, view_);
    if (!alive) return;
    // Forgets the pressed button, whose release may have gone to the menu. The result is ignored,
    // so this runs no command.
    bars.MouseUp(at);
    bars.MouseLeave();
    PaintBox->Invalidate();
    if (view_) view_->Actu_Checks_Global();
}

void TFrame_ToolBarVarno::ShowRest(const TToolBarZKV& bar) {
    constexpr int kFirstId = 1;
    wxMenu menu;
    // Copies, so that the choice stays valid if the bars are rebuilt while the menu is open.
    std::vector<TItemComanda> rest;
    bool line = false;
    for (const auto& button : bar.buttons) {
        if (!button->visible || button->fits) continue;
        // A line is only noted here and drawn before the next entry, so none comes first, last or
        // twice: separator, A, separator, separator, B, separator gives A, line, B.
        if (button->kind == TToolButtonZKV::Separator) line = !rest.empty();
        if (button->kind == TToolButtonZKV::Separator || button->command.id == CMD_ScaleBox) continue;
        if (std::exchange(line, false)) menu.AppendSeparator();
        wxMenuItem* entry = menu.Append(kFirstId + int(rest.size()), DString(NameOf(button->command)), "",
                                        button->checked ? wxITEM_CHECK : wxITEM_NORMAL);
        if (button->checked) entry->Check();
        entry->Enable(button->enabled);
        rest.push_back(button->command);
    }
    const wxWeakRef<wxWindow> alive = this;
    const TPointIG corner(bar.more.left, bar.more.bottom);
    PaintBox->Hint = "";
    const int chosen = PaintBox->GetPopupMenuSelectionFromUser(menu, corner.x, corner.y);
    // Ids start at 1 and a cancelled menu returns a negative one, so smaller values mean no
    // choice. Id 3 is rest[2].
    if (!alive || chosen < kFirstId) return;
    const TItemComanda& command = rest[chosen - kFirstId];
    IsOnlyMenu(command.id) ? ShowMenu(SubmenuOf(command), corner) : Ejecuta_Comanda(command);
}

// ---- The mouse

void TFrame_ToolBarVarno::PaintBoxMouseDown(TvclObject*, TMouseButton mouse, TShiftState, int x, int y) {
    // The overflow square is tried first, as it lies where no fitting button is. Of the rest, an
    // arrow or menu-only button opens its menu at once, a repeating command starts its timer, and
    // others wait for the release.
    if (const TToolBarZKV* bar = mouse == MouseLeft ? bars.BarWithMoreAt({x, y}) : nullptr)
        return ShowRest(*bar);
    const TToolButtonZKV* button = mouse == MouseLeft ? bars.MouseDown({x, y}) : nullptr;
    if (!button) return;
    PaintBox->Invalidate();
    const int id = button->command.id;
    if (TToolBarsVarno::OnArrow(*button, {x, y}) || IsOnlyMenu(id))
        ShowMenu(SubmenuOf(button->command), {button->rect.left, button->rect.bottom});
    else if (ComandaRepetitiva(id))
        EjecutaComandaRep(id);
}

void TFrame_ToolBarVarno::PaintBoxMouseUp(TvclObject*, TMouseButton mouse, TShiftState, int x, int y) {
    const TToolButtonZKV* button = bars.MouseUp({x, y});
    PaintBox->Invalidate();
    // Stopped before the command runs, which may open a dialog or destroy the toolbar. A repeating
    // command also runs once on release, so a click shorter than the timer's interval still has an
    // effect.
    EjecutaComandaRep(kNoCommand);
    if (button && !button->frame && mouse == MouseLeft) Ejecuta_Comanda(button->command);
}

void TFrame_ToolBarVarno::PaintBoxMouseMove(TvclObject*, TShiftState, int x, int y) {
    if (bars.MouseMove({x, y})) ShowHint();
}

void TFrame_ToolBarVarno::PaintBoxMouseLeave(TvclObject*) {
    if (bars.MouseLeave()) ShowHint();
}

void TFrame_ToolBarVarno::WindowActivated(wxActivateEvent& e) {
    // Lets the window's other handlers see the event as well.
    e.Skip();
    if (!e.GetActive()) PaintBoxMouseLeave(this);
}

// Besides the hint this repaints, so that callers needn't do so for a changed highlight.
void TFrame_ToolBarVarno::ShowHint() {
    const TToolButtonZKV* const button = bars.Hovered();
    const bool undoes =
        button && button->command.id == CMD_Undo && view_ && view_->DatosC && view_->Datos().undo.Numero();
    // What would be undone is only looked up now, as an edit may have very many steps.
    PaintBox->Hint = undoes   ? view_->Datos().undo.GetHint() << KeyOf(button->command)
                     : button ? button->hint
                              : DString();
    PaintBox->Invalidate();
}

void TFrame_ToolBarVarno::PaintBoxContextPopup(TvclObject*, const TPointIG& point, bool& handled) {
    handled = true;
    // Keeps the bar even where no enabled button is hit, so its empty part offers the menu for the
    // whole set. A button's own submenu goes before that, also on a fixed set.
    const TToolBarsVarno::Place place = bars.BuscaToolBarXY(point, true);
    if (place.bar < 0) return;
    const TToolButtonZKV* button = bars.ButtonAt(place);
    if (button && button->hasSubmenu) return ShowMenu(SubmenuOf(button->command), point);
    const int kind = bars.Get(place.bar).kind;
    if (kind == kFixedSet) return;
    TVectorComandas menu;
    CreaMenuContextualToolBar(kind, menu, button ? button->command.id : kNoCommand,
                              button ? button->command.param.c_str() : "");
    ShowMenu(menu, point);
}

// ---- Favourites

bool TFrame_ToolBarVarno::TakeDrag(TDragDropDataZKV& drag) {
    // The point is in screen coordinates. Any kind other than Over counts as the drop, and true is
    // returned over the toolbar even when the element isn't accepted.
    if (!drag.source || !IsShownOnScreen() || !GetScreenRect().Contains(drag.X, drag.Y)) return false;
    PaintBoxDragOver(this, drag.source, 0, 0, TDragState::Over, drag.accept);
    if (drag.accept && drag.kind != TDragDropDataZKV::Over) PaintBoxDragDrop(this, drag.source, 0, 0);
    return true;
}

void TFrame_ToolBarVarno::PaintBoxDragOver(TvclObject*, TvclObject* source, int, int, TDragState,
                                           bool& accept) {
    const TElementoGPS* e = view_ ? view_->LeeElementoDrag_VCL(source) : nullptr;
    // Only an element whose name has a known file type can become a favourite; the drop itself
    // doesn't test this again.
    accept = e && e->nombre.strlen() && TipoExtension(e->nombre) != OBJ_None;
}

void TFrame_ToolBarVarno::PaintBoxDragDrop(TvclObject*, TvclObject* source, int, int) {
    const TElementoGPS* e = view_ ? view_->LeeElementoDrag_VCL(source) : nullptr;
    // An element also implies a view, so view_ can be used below.
    if (!e) return;
    Config->Files.Favorites_Files.Nuevo_Archivo(DString(e->nombre.c_str()));
    if (view_->Window().onActu_Favoritos) view_->Window().onActu_Favoritos(true);
}
