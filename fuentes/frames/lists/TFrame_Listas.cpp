/*
 * Runs the list panel around the table: title, row count, buttons or find bar, and the list's long
 * work. Activa gives the list its element and rebuilds the buttons; from then on, whatever changes
 * the list ends in Follow, which brings the table, count and buttons up to date and posts the next
 * slice of work. A timer catches the changes that nobody reports. Panel2Resize shares out the
 * room, and must run again whenever the find bar is shown or hidden or the buttons are rebuilt.
 */
#include "frames/lists/TFrame_Listas.h"

#include <wx/dcclient.h>
#include <wx/menu.h>

#include "base/Meanwhile.h"
#include "commands/Keys.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/lists/TFrame_Buscar_String.h"
#include "frames/lists/TFrame_Lista_Elementos.h"
#include "frames/shell/Menus.h"
#include "frames/shell/TGestorFormsPpal.h"
#include "vcl/controls/Buttons.h"
#include "vcl/forms/AutoLayout.h"
#include "vcl/forms/Layout.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/toolkit/DesktopTheme.h"
#include "view/commands/CommandRow.h"

namespace {

constexpr int kGap = 4, kLeastWide = 420, kLeastButton = 110;
constexpr double kWidestButtons = 0.45, kWidestColumn = 0.4;  // their share of the width beside the table
constexpr double kSliceMs = 20;
constexpr int kPauseMs = 2;  // in which the window is painted

DString NameOf(int command) {
    DString name;
    NomComanda(command, name);
    return name;
}

// "Save the waypoints" and "Save the waypoints as..." differ at their ends, where the toolkit would cut them.
void ShowBothEnds(TButton& button, const wxString& text, int width) {
    // Measured in the button's own font, or the cut would come at the wrong width.
    wxClientDC dc(&button);
    dc.SetFont(button.GetFont());
    const wxString shown = wxControl::Ellipsize(text, dc, wxELLIPSIZE_MIDDLE, width, wxELLIPSIZE_FLAGS_NONE);
    if (shown == button.GetLabel()) return;
    button.SetLabel(shown);
    // The hint gives the whole text only while the button shows a shortened one.
    button.Hint = shown == text ? DString() : DString(text);
}

}  // namespace

TFrame_Listas::TFrame_Listas(TControl* parent, TFrameListasDatos& list) : TFrame(parent), list_(list) {
    // DeclareControls has to have run before the next lines: it sets table and findBar, which are
    // null until then.
    Create_wx(parent);
    table->list = &list;
    table->onChanged = [this] { Follow(); };
    table->onCommand = [this](int command) { Ejecuta_Comanda_Ppal(command); };
    table->onContextMenu = [this](const TPointIG& p, bool onHeader) { ShowContextMenu(p, onHeader); };
    findBar->onTextoModif = [this](const DString& text, bool onlyResults, unsigned long long columns) {
        list_.BuscarTexto(text, onlyResults, columns);
        Follow();
    };
    findBar->onBuscarSiguiente = [this](int direction) {
        list_.BuscarSiguiente(direction);
        list_.RevealOnMap();
        Follow();
    };
    // The tick has no use for Ctrl+A: the rows are meant.
    findBar->CheckBoxViewOnlyResults->Bind(wxEVT_KEY_DOWN, [this](wxKeyEvent& e) {
        if (int all = keycode::Ctrl | 'A'; e.GetKeyCode() == 'A' && e.GetModifiers() == wxMOD_CONTROL)
            table->StringGrid_SetFocus(), table->ExecKeyDownUp(all, true);
        else
            e.Skip();
    });
    findBar->onBuscarCerrar = [this] { BuscarCerrar(), table->StringGrid_SetFocus(); };
}

void TFrame_Listas::DeclareControls() {
    Find(LabelSup, "LabelSup");
    Find(Panel2, "Panel2");
    Find(PanelBots1, "PanelBots1");
    Find(PanelBots2, "PanelBots2");
    Find(StatusBarListas, "StatusBarListas");
    Find(ProgressBarWork, "ProgressBarWork");
    Find(BotCancel, "BotCancel");
    DeclareEventVCL(&TFrame_Listas::Panel2Resize, "TFrame_Listas::Panel2Resize");
    DeclareEventVCL(&TFrame_Listas::TimerFollowTimer, "TFrame_Listas::TimerFollowTimer");
    DeclareEventVCL(&TFrame_Listas::BotCancelClick, "TFrame_Listas::BotCancelClick");
    Embed(table, "Frame_Lista_Elementos");
    Embed(findBar, "Frame_Buscar_String");
}

void TFrame_Listas::Activa(TElementoGPS& element, TVisor_VarnoGPS& view, ListKind kind, const TCampos* fields,
                           const char* title) {
    // The editor belongs to a cell of the list as it was, so it is closed before Init changes the
    // rows.
    table->EndEditor();
    title_ = title;
    list_.Init(element, kind, view, fields);
    // Hidden before Actu_Botones, whose layout step places the buttons only while the bar isn't
    // visible.
    findBar->Visible = false;
    Actu_Titulo();
    Actu_Botones();
    Follow();
}

void TFrame_Listas::Traduce_Todo() {
    TranslateCaptions();
    findBar->TranslateCaptions();
    list_.Init_Header();
    Actu_Titulo();
    // The buttons are made anew because their texts are fetched, and their widths measured, from
    // what they were given at creation.
    Actu_Botones();
    Follow();
}

bool TFrame_Listas::IsAsking() const { return asking_ || table->IsAsking(); }

bool TFrame_Listas::HasFocusInside() const {
    const wxWindow* focus = wxWindow::FindFocus();
    return focus && IsDescendant(const_cast<wxWindow*>(focus));
}

// ---- Following the list

void TFrame_Listas::Follow() {
    table->Invalidate2();
    Actu_Status_Bar();
    EnableButtons();
    if (findBar->Visible) findBar->ShowResult(list_.HitCount(), list_.CurrentHit(), !list_.Searching());
    // working_ lets only one slice be posted at a time, however often Follow is called meanwhile.
    // The pause between slices lets the window paint and take input.
    if (list_.Job() && !std::exchange(working_, true))
        PostExecuteF(&TFrame_Listas::GoOnWorking, nullptr, kPauseMs);
}

void TFrame_Listas::GoOnWorking(void*) {
    {
        const Meanwhile asking(asking_, asking_ + 1);  // an export may end with a message
        list_.Work(kSliceMs);
    }
    // Cleared before Follow, which would otherwise take the next slice for posted already, and the
    // work would stop here.
    working_ = false;
    Follow();
}

// A recording grows, and an element may go, without telling the panels.
void TFrame_Listas::TimerFollowTimer(TvclObject*) {
    if (!list_.Element()) return onElementGone ? onElementGone() : void();
    const bool live = list_.Kind() == LIST_Fleet || list_.Kind() == LIST_FleetHistory;
    // A list that has been outgrown is updated even while a cell is being edited; the regular
    // update of the fleet lists waits for the editor to close. Neither happens while a menu,
    // dialog or drag is open.
    if ((list_.Outgrown() || (live && !table->IsEditing())) && !IsAsking()) list_.Actu_Lista(), Follow();
}

void TFrame_Listas::Actu_Titulo() {
    TElementoGPS* element = list_.Element();
    if (!element) return;
    DString title = TitleOfList(list_.Kind(), *element);
    if (title_.strlen()) title = DString(title_) << ": " << title;
    // A label takes a single & as the mark of a shortcut letter, so "A & B" has to be given as "A
    // && B" to show its sign.
    title.Sustituye("&", "&&");
    // The caption is set only if it differs, which spares a repaint.
    if (!(DString(LabelSup->Caption) == title)) LabelSup->Caption = title;
}

void TFrame_Listas::Actu_Status_Bar() {
    DString count;
    // "row", "rows"
    count << list_.Count() << " " << PtrIdiomaDef->DudazUZI[list_.Count() == 1 ? 21037 : 188];
    if (!(DString(StatusBarListas->Caption) == count)) StatusBarListas->Caption = count;
    const ListJob* job = list_.Job();
    // Share is a fraction of the whole: 0.25 with a Max of 200 puts the bar at 50.
    if (job) ProgressBarWork->Position = int(job->Share() * ProgressBarWork->Max);
    if (BotCancel->Visible != (job != nullptr))
        BotCancel->Visible = ProgressBarWork->Visible = job != nullptr;
}

// ---- Buttons

void TFrame_Listas::Actu_Botones() {
    // The vector is emptied before the controls are deleted, so nothing that runs meanwhile finds
    // a dangling pointer in it.
    for (const Button& button : std::exchange(buttons_, {})) delete button.control;
    delete std::exchange(more_, nullptr);
    for (const auto [command, target] : StyleOf(list_.Kind()).buttons) {
        // A command that neither the list nor the view knows gets no button.
        if (!IsOwnCommand(command) && !TVisor_VarnoGPS::HasCommand(command)) continue;
        auto* control = new TButtonGlobs;  // its panel's
        control->Command = command;
        control->Parent = PanelBots2;
        const bool edits = command == CMD_PropertiesOfWaypoint;
        const bool adds = command == CMD_NewRouteFromListOfWaypoints;  // to the route that is listed
        // "Edit the waypoint", "Add waypoints from a list..."
        const char* const text = PtrIdiomaDef->Rutas[edits ? 12 : 20322];
        control->Caption = edits || adds ? DString(text) : NameOf(command);
        control->OnClick.AddEvent_RunTime(UEventFuncts(&TFrame_Listas::EvClickPopupMenu, this));
        // The label is kept whole here, since ShowBothEnds may later shorten the one on the
        // button.
        buttons_.push_back({control, control->GetLabel(), target});
    }
    more_ = new TButton;  // its panel's
    more_->Parent = PanelBots2;
    more_->OnClick.AddEvent_RunTime(UEventFuncts(&TFrame_Listas::ShowOtherButtons, this));
    Panel2Resize(nullptr);
}

void TFrame_Listas::EnableButtons() {
    if (!list_.Element()) return;
    for (const auto& [control, text, target] : buttons_) {
        // A negative state means that the command isn't the list's own; otherwise the
        // CommandActive bit tells whether it can run.
        const int own = GetCommandState(control->Command);
        const bool hasTarget = target != ListButton::SelectedRows || list_.SelCount() > 0;
        // The view is asked only about its own commands on rows, and only while it has been told
        // of the selection. While that is held back, its answer would concern something else, so
        // having a target is enough.
        const bool asksView = target != ListButton::WholeList && !list_.HoldsSelectionBack() && own < 0;
        const bool enabled =
            hasTarget && (asksView ? list_.View().Obten_Estado_Boton_2(control->Command).enabled
                                   : own < 0 || own & CommandActive);
        if (control->Enabled != enabled) control->Enabled = enabled;
    }
}

// With room for the longest of their texts.
wxSize TFrame_Listas::SizeOfButtons(bool wide) const {
    wxSize cell = wxButton::GetDefaultSize(const_cast<TFrame_Listas*>(this));
    for (const Button& button : buttons_)
        cell.x = std::max(cell.x, GetTextExtent(button.text).x + (wide ? 2 : 1) * GetCharHeight() + kGap);
    return cell;
}

// Beside the table they fill columns, below it rows, a third of the height at most. Those without room are in
// the menu of the last one.
int TFrame_Listas::PlaceButtons(const wxSize& room, bool wide) {
    // Below the table, with a room of 400 x 300, cells of 120 x 30 and 12 buttons: 3 fit in a line
    // and 300 / 3 / 30 = 3 lines are allowed, which makes 9 places. Eight buttons are shown, the
    // ninth place goes to more_, cells widen to 400 / 3 = 133, and the answer is a height of 90.
    const int frame = GetCharHeight();  // around a button's text, at least
    wxSize cell = SizeOfButtons(wide);
    if (buttons_.empty()) return 0;
    const int count = int(buttons_.size()), widest = int(room.x * kWidestButtons);
    // "Line" means a column beside the table and a row below it. The lower limit of 1 keeps the
    // divisions by inLine valid when the room is smaller than a single cell.
    const int inLine = std::clamp(wide ? room.y / cell.y : room.x / cell.x, 1, count);
    const int mostLines = std::max(1, wide ? widest / ScaledForText(kLeastButton) : room.y / 3 / cell.y);
    const int places = std::min(count, inLine * mostLines), lines = (places + inLine - 1) / inLine;
    // Several columns share the permitted width, so their buttons may get narrower than their
    // texts. A single column keeps its width, which Panel2Resize has already checked.
    if (wide && lines > 1) cell.x = std::min(cell.x, widest / lines);
    if (!wide) cell.x = room.x / inLine;
    const auto put = [&](TButton& button, const wxString& text, int i) {
        const wxPoint place = wide ? wxPoint(i / inLine, i % inLine) : wxPoint(i % inLine, i / inLine);
        SetRectVCL(button, {kGap + place.x * cell.x, place.y * cell.y, cell.x - kGap, cell.y});
        ShowBothEnds(button, text, cell.x - kGap - frame);
    };
    more_->Visible = places < count;
    if (places < count) put(*more_, DString(PtrIdiomaDef->Menu[21520]) << "...", places - 1);  // "More"
    for (int i = 0; i < count; i++) {
        const Button& button = buttons_[size_t(i)];
        button.control->Visible = places == count || i < places - 1;
        if (button.control->Visible) put(*button.control, button.text, i);
    }
    return lines * (wide ? cell.x : cell.y);
}

void TFrame_Listas::Panel2Resize(TvclObject*) {
    constexpr int kBelow = 2, kAtRight = 4;
    // A resize can arrive before DeclareControls has set findBar.
    if (!findBar) return;
    const wxSize room = Panel2->GetClientSize();
    const bool finding = findBar->Visible;
    // The side is used only in a room that is wide enough and wider than high. Buttons must also
    // fit in 0.4 of it: in 1000 pixels, a column of up to 400. The find bar isn't held to that
    // share.
    const bool wide = room.x > ScaledForText(kLeastWide) && room.y < room.x &&
                      (finding || SizeOfButtons(true).x <= room.x * kWidestColumn);
    const int extent = !finding ? PlaceButtons(room, wide)
                       : wide   ? LeastSize(*findBar).x
                                : LeastSize(*findBar).y;
    PanelBots2->Visible = !finding;
    // Without buttons the extent is 0, and the table gets the whole panel.
    PanelBots1->Visible = extent > 0;
    PanelBots1->Align = wide ? kAtRight : kBelow;
    PanelBots1->SetSize(wide ? wxSize(extent, room.y) : wxSize(room.x, extent));
    Panel2->RelayoutVCL();
}

void TFrame_Listas::EvClickPopupMenu(TvclObject* sender) {
    const auto button = std::ranges::find_if(buttons_, [=](const Button& b) { return b.control == sender; });
    if (button == buttons_.end() || !list_.Element()) return;
    const int command = button->control->Command;
    // A view's command for the whole list acts on the listed element, which is therefore selected
    // in the view before the command is posted. The others go through Ejecuta_Comanda_Ppal, which
    // tries the list first and then the view with the selected rows.
    if (button->target == ListButton::WholeList && !IsOwnCommand(command)) {
        list_.View().SetObjetoSeleccionado(list_.Element(), -1, true);
        const bool adds = command == CMD_NewRouteFromListOfWaypoints || command == CMD_NewWaypoint;
        list_.View().Post_Ejecuta_Comanda_ObjD(command, adds ? "add" : "");
    } else {
        Ejecuta_Comanda_Ppal(command);
    }
}

void TFrame_Listas::ShowOtherButtons(TvclObject*) {
    constexpr int kFirst = 1;  // the toolkit's ids aren't 0
    wxMenu menu;
    // The id is the button's index plus kFirst, so that the choice leads back to its button, whose
    // click is then handled as if it had been visible.
    for (size_t i = 0; i < buttons_.size(); i++)
        if (!buttons_[i].control->Visible)
            menu.Append(kFirst + int(i), buttons_[i].text)->Enable(buttons_[i].control->Enabled);
    int chosen;
    {
        const Meanwhile asking(asking_, asking_ + 1);
        chosen = more_->GetPopupMenuSelectionFromUser(menu);
    }
    // A menu closed without a choice answers a negative id. The command runs after asking_ has
    // been restored, so the panel doesn't count as waiting because of the menu.
    if (chosen >= kFirst) EvClickPopupMenu(buttons_[size_t(chosen - kFirst)].control);
}

void TFrame_Listas::ShowContextMenu(const TPointIG& p, bool onHeader) {
    TVectorComandas menu;
    if (!list_.Carga_Menu_Popup(menu, onHeader)) return;
    // Stays set until ExecContextMenu returns, so the timer leaves the rows alone while the menu
    // refers to them.
    const Meanwhile asking(asking_, asking_ + 1);
    ExecContextMenu(table->PaintBoxTabla, this, menu, p, &list_.View());
}

// ---- The find bar

VectorS<DString> TFrame_Listas::ColumnNames() const {
    VectorS<DString> names;
    for (const auto& column : list_.header) names.Anyade(column.title);
    return names;
}

void TFrame_Listas::Click_Command_EditPol_Buscar_DBF() {
    DString title = NameOf(CMD_FindText);
    title.Elimina_Frase("...");
    // Made visible before Panel2Resize, which goes by it to swap the buttons for the bar.
    findBar->Visible = true;
    findBar->Init(title, ColumnNames());
    Panel2Resize(nullptr);
    // The qualified name calls the toolkit's own SetFocus, past any override in the edit's class.
    findBar->EditSearch->wxTextCtrl::SetFocus();
}

void TFrame_Listas::BuscarCerrar() {
    // Hidden first: Panel2Resize then brings the buttons back, and Follow no longer reports hits
    // to the bar.
    findBar->Visible = false;
    list_.BuscarTexto("", false, 0);
    Panel2Resize(nullptr);
    Follow();
}
