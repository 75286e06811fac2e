/*
 * Manages the panels docked in or floating over the main window. Muestra_Frame,
 * Set_Frame_Inferior_new and SetCentre describe a place and pass it to Anyade, which creates the
 * panel, lets it build its content and gives it to the toolkit's manager. Closing goes through
 * Remove, which keeps the panel's place in places_ and lets its dock shrink. panels_ is the list
 * that Has checks, so a pointer whose panel may have gone is compared with it before use.
 * SaveLayout and ReadLayout carry places, open panels and the toolkit's layout through the
 * settings.
 */
#include "frames/shell/TGestorFormsPpal.h"

#include <wx/aui/dockart.h>
#include <wx/display.h>
#include <wx/frame.h>
#include <wx/settings.h>

#include <algorithm>

#include "frames/shell/Appearance.h"
#include "frames/shell/MainWindow.h"
#include "settings/TConfig.h"
#include "vcl/forms/AutoLayout.h"

// Shares of the window that a dock may take by itself.
static constexpr double kWidest = 0.3, kHighest = 0.5;
static constexpr int kShareOfPicture = 200'000;  // of its dock; the other panels have 100,000 each

// Panels

xwFrameFlotante::xwFrameFlotante() : TwxVCLform(this) { HasDescription = false; }

bool xwFrameFlotante::Create(wxWindow* parent) {
    Create_wx(parent, true, nullptr);
    return GetHandle() != nullptr;
}

TFrameFlotante::TFrameFlotante() {
    Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
        // The inner frame fills the panel, but only once it has a window and while that window is
        // a direct child.
        if (TFrame* f = GetFrame(); f && f->GetHandle() && f->GetParent() == this)
            f->SetSize(GetClientSize());
        OnSize();
        e.Skip();
    });
}

TFrameFlotante::~TFrameFlotante() {
    // For a panel destroyed without Close: the manager would otherwise keep a dangling pointer.
    // After Remove, manager_ is null and nothing happens here.
    if (manager_) manager_->Remove(*this);
}

void TFrameFlotante::Close(bool force) {
    const wxWeakRef<wxWindow> alive = this;  // the question may outlast it
    if (!manager_) {
        Destroy();
    } else if (force || (QueryClose() && alive)) {
        // The order matters: Closing still finds the panel under its manager, and Remove reads its
        // place while the window exists. Destroy comes last.
        Closing();
        manager_->Remove(*this);
        Destroy();
    }
}

void TFrameFlotante::CloseFrame8_delay() { PostExecuteF(&TFrameFlotante::CloseLater); }
void TFrameFlotante::CloseLater(void*) {
    // Forced, because whoever asks for the delayed close has had the question answered already or
    // wants none.
    Close(true);
    if (MainWindow) MainWindow->Actu_Checks_Global();  // its button
}

// The manager

TGestorFormsPpal::TGestorFormsPpal(wxFrame& window) : window_(window) {
    aui_.SetManagedWindow(&window);
    // Shares of the window's width and height. WantedDepth keeps to the same limits.
    aui_.SetDockSizeConstraint(kWidest, kHighest);
    wxAuiDockArt& art = *aui_.GetArtProvider();
    ColourDocks(art);
    art.SetMetric(wxAUI_DOCKART_GRADIENT_TYPE, wxAUI_GRADIENT_NONE);
    art.SetMetric(wxAUI_DOCKART_SASH_SIZE, window.FromDIP(5));
    art.SetMetric(wxAUI_DOCKART_CAPTION_SIZE, window.GetCharHeight() + window.FromDIP(6));
    art.SetFont(wxAUI_DOCKART_CAPTION_FONT, window.GetFont());
    aui_.Bind(wxEVT_AUI_PANE_CLOSE, &TGestorFormsPpal::OnPaneClose, this);
}

TGestorFormsPpal::~TGestorFormsPpal() {
    // Asks no questions. Remove takes the panel out of panels_, which ends the loop, and clears
    // its manager_, so that the destructor doesn't call Remove again.
    while (!panels_.empty()) {
        TFrameFlotante* p = panels_.back();
        p->Closing();
        Remove(*p);
        delete p;
    }
    aui_.UnInit();
}

wxString TGestorFormsPpal::Nombre(const TFrameFlotante& panel) {
    // The name ties a panel to its text in the saved layout, so it must stay the same between
    // runs: command 12 gives "panel12".
    return wxString::Format("panel%d", panel.command);
}

bool TGestorFormsPpal::Has(const TFrameFlotante* panel) const {
    return std::ranges::count(panels_, panel) > 0;
}

static bool LiesAcross(const wxAuiPaneInfo& info) {
    return info.dock_direction == wxAUI_DOCK_TOP || info.dock_direction == wxAUI_DOCK_BOTTOM;
}

// The size across the dock: the height at top or bottom, else the width.
static int DepthOf(const wxAuiPaneInfo& info) {
    const wxSize size = info.window->GetClientSize();
    return LiesAcross(info) ? size.y : size.x;
}

// Makes the panel's window and content. The content may refuse by closing itself.
bool TGestorFormsPpal::Anyade(TFrameFlotante* panel, wxAuiPaneInfo info) {
    if (!panel->GetHandle()) panel->Create(&window_);
    // Set before Construct, since content that refuses calls Close, which needs the manager to
    // take the panel out again. Has then only compares the pointer; after false the caller must
    // not use the panel.
    panel->manager_ = this;
    panels_.push_back(panel);
    panel->Construct();
    if (!Has(panel)) return false;
    // They get narrower, and may need more lines. A dock that the user has made lower stays so.
    std::vector<TFrameFlotante*> others = DockOf(info);
    // A dock lower than its panels want was made so by the user. Emptying the list keeps the loop
    // below from deepening it for the older panels.
    if (!others.empty() && DepthOf(aui_.GetPane(others[0])) < WantedDepth(others)) others.clear();
    aui_.AddPane(panel, info);
    // DeepenDock measures windows, so they must have been laid out first.
    aui_.Update();
    DeepenDock(*panel);
    for (TFrameFlotante* other : others) DeepenDock(*other);
    return true;
}

// ---- Docks. One that opens is as deep as its panel likes, and those that come later share it.

// Beside others a panel may be so narrow that its controls take more lines.
int TGestorFormsPpal::WantedDepth(const wxAuiPaneInfo& info) const {
    // In an area of 1200 by 800, a dock at the side wants at most 360 and one at top or bottom at
    // most 400, whatever its panel asks for.
    const wxSize area = window_.GetClientSize();
    if (!LiesAcross(info)) return std::min(info.best_size.x, int(area.x * kWidest));
    TFrame* const frame = static_cast<TFrameFlotante*>(info.window)->GetFrame();
    // Measured at the panel's present width, so the result changes when neighbours make it
    // narrower.
    const int needed = frame ? HeightWithoutScrolling(*frame, info.window->GetClientSize().x) : 0;
    return std::min(std::max(info.best_size.y, needed), int(area.y * kHighest));
}

// The dock grows to the least size of its panels, and stays so.
void TGestorFormsPpal::DeepenDock(TFrameFlotante& panel) {
    wxAuiPaneInfo& info = aui_.GetPane(&panel);
    // Floating and central panes have no depth to set, and before the window is shown its sizes
    // mean nothing yet.
    if (!info.IsDocked() || info.dock_direction == wxAUI_DOCK_CENTER || !window_.IsShown()) return;
    const int wanted = WantedDepth(info);
    if (DepthOf(info) >= wanted) return;
    const wxSize least = info.min_size;
    // The least size is raised for one Update only, which pushes the dock open. Putting the old
    // one back lets the user make the dock smaller again.
    info.MinSize(LiesAcross(info) ? wxSize(least.x, wanted) : wxSize(wanted, least.y));
    aui_.Update();
    aui_.GetPane(&panel).MinSize(least);
}

std::vector<TFrameFlotante*> TGestorFormsPpal::DockOf(const wxAuiPaneInfo& info) {
    std::vector<TFrameFlotante*> dock;
    for (TFrameFlotante* panel : panels_)
        if (const wxAuiPaneInfo& other = aui_.GetPane(panel);
            panel != centre_ && other.IsOk() && other.IsDocked() && other.IsShown() &&
            other.dock_direction == info.dock_direction && other.dock_layer == info.dock_layer &&
            other.dock_row == info.dock_row)
            dock.push_back(panel);
    return dock;
}

int TGestorFormsPpal::WantedDepth(const std::vector<TFrameFlotante*>& dock) {
    int deepest = 0;
    for (TFrameFlotante* panel : dock) deepest = std::max(deepest, WantedDepth(aui_.GetPane(panel)));
    return deepest;
}

// Without the panel that has gone, it needn't be so deep: one that is left and entered again fits the others.
void TGestorFormsPpal::FlattenDock(const std::vector<TFrameFlotante*>& dock, int depth) {
    // Two panels that want 200 and 300 share a dock 300 deep. When the second goes, 200 is less
    // than 300 and the dock is made anew; had the first gone, nothing would change.
    if (dock.empty() || WantedDepth(dock) >= depth) return;
    // With its panels hidden the dock vanishes at the first Update, and the second one builds it
    // without the old size.
    for (TFrameFlotante* panel : dock) aui_.GetPane(panel).Hide();
    aui_.Update();
    for (TFrameFlotante* panel : dock) aui_.GetPane(panel).Show();
    aui_.Update();
    for (TFrameFlotante* panel : dock) DeepenDock(*panel);
}

void TGestorFormsPpal::Remove(TFrameFlotante& panel) {
    // Makes a second call harmless.
    if (!Has(&panel)) return;
    // Without a focus the window would get no keys.
    if (centre_ && &panel != centre_ && !window_.IsBeingDeleted() &&
        panel.IsDescendant(wxWindow::FindFocus()))
        centre_->SetFocus();
    // A copy, because DetachPane drops the manager's own record. The place is saved first for the
    // same reason.
    if (wxAuiPaneInfo info = aui_.GetPane(&panel); info.IsOk()) {
        if (panel.command) places_[panel.command] = aui_.SavePaneInfo(info);
        std::vector<TFrameFlotante*> dock;
        if (info.IsDocked() && &panel != centre_ && window_.IsShown() && !window_.IsBeingDeleted())
            dock = DockOf(info);
        // Depth and wish are compared while the leaving panel still counts in the dock. Afterwards
        // it is taken off the list, so that FlattenDock looks only at those that stay.
        const int depth = DepthOf(info);
        const bool isAsWanted = depth == WantedDepth(dock);  // not as the user has left it
        aui_.DetachPane(&panel);
        aui_.Update();
        std::erase(dock, &panel);
        if (isAsWanted) FlattenDock(dock, depth);
    }
    std::erase(panels_, &panel);
    panel.manager_ = nullptr;
    if (centre_ == &panel) centre_ = nullptr;
    if (bottom_ == &panel) bottom_ = nullptr;
}

void TGestorFormsPpal::SetCentre(TFrameFlotante* panel) {
    // Close leads to Remove, which clears centre_. If the new panel refuses, the centre therefore
    // stays null.
    if (centre_) centre_->Close(true);
    if (Anyade(panel, wxAuiPaneInfo().Name("centro").CenterPane().PaneBorder(false))) centre_ = panel;
}

static wxAuiPaneInfo Info(TFrameFlotante& panel, const wxString& name, wxFrame& window) {
    int width = 0, height = 0;
    panel.GetRecomendedSizes(width, height);
    const wxSize area = window.GetClientSize();
    // A recommended size of zero or less means the whole window in that direction; WantedDepth
    // cuts it down later.
    const wxSize size(width > 0 ? window.FromDIP(width) : area.x,
                      height > 0 ? window.FromDIP(height) : area.y);
    DString title;
    panel.GetTitle(title);
    wxAuiPaneInfo info;
    info.Name(name).Caption(title).CloseButton(panel.CanClose()).BestSize(size).FloatingSize(size);
    info.MinSize(window.FromDIP(wxSize(80, 40)));
    return info;
}

bool TGestorFormsPpal::Set_Frame_Inferior_new(TFrameFlotante* panel) {
    // Only one panel holds this place. If the present one refuses to close, the new panel is
    // deleted, so after false the caller's pointer is no longer valid.
    if (bottom_ && bottom_ != panel && !Cierra_Frame_new(bottom_)) {
        delete panel;
        return false;
    }
    if (!Anyade(panel, Info(*panel, Nombre(*panel), window_).Bottom())) return false;
    bottom_ = panel;
    return true;
}

// A place that was kept, made to lie on a screen that is there.
static void SetPlace(wxAuiManager& aui, const wxString& place, wxAuiPaneInfo& info) {
    const wxAuiPaneInfo before = info;
    // Loading overwrites the whole record. Caption, name, close button and best size are those of
    // the present panel and are put back.
    aui.LoadPaneInfo(place, info);
    info.Caption(before.caption).Name(before.name).CloseButton(before.HasCloseButton()).Show();
    info.BestSize(before.best_size);
    // A kept direction that is none of the four sides is dropped for the default place.
    if (info.dock_direction < wxAUI_DOCK_TOP || info.dock_direction > wxAUI_DOCK_LEFT) info = before;
    if (wxDisplay::GetFromPoint(info.floating_pos) == wxNOT_FOUND) info.floating_pos = wxDefaultPosition;
}

bool TGestorFormsPpal::Muestra_Frame(TFrameFlotante* panel, int command) {
    // Must come first, as the panel's name is made from it.
    panel->command = command;
    const int side = panel->GetDefaultPos();
    const auto place = places_.find(command);
    // Without a kept place, side 0 means the single bottom panel, which replaces the one before.
    // Otherwise 4 is left, 1 bottom, and the rest right, with 3 below the first position.
    if (side == 0 && place == places_.end()) return Set_Frame_Inferior_new(panel);
    wxAuiPaneInfo info = Info(*panel, Nombre(*panel), window_);
    if (side == 4)
        info.Left();
    else if (side == 1)
        info.Bottom().Position(int(panels_.size()));
    else
        info.Right().Position(side == 3 ? 1 : 0);
    if (side == 3) info.dock_proportion = kShareOfPicture;
    if (place != places_.end()) SetPlace(aui_, place->second, info);
    return Anyade(panel, info);
}

bool TGestorFormsPpal::Cierra_Frame_new(TFrameFlotante* panel) {
    // A panel that isn't managed counts as closed. Since only pointers are compared, the test
    // after Close also works when the panel has gone.
    if (!Has(panel)) return true;
    panel->Close(false);
    return !Has(panel);
}

void TGestorFormsPpal::OnPaneClose(wxAuiManagerEvent& e) {
    e.Veto();  // the panel is closed by ourselves, once this event is over
    const auto closing = std::ranges::find(panels_, e.GetPane()->window);
    if (closing == panels_.end()) return;
    const wxWeakRef<TFrameFlotante> panel = *closing;  // it may be gone by the answer
    if (panel->QueryClose() && panel) panel->CloseFrame8_delay();
}

TFrameFlotante* TGestorFormsPpal::Busca(int command) const {
    const auto p = std::ranges::find(panels_, command, &TFrameFlotante::command);
    // Command 0 marks panels that no command opens, so it finds none.
    return p == panels_.end() || !command ? nullptr : *p;
}

TFrameFlotante* TGestorFormsPpal::FindXY(const TPointIG& p) const {
    TFrameFlotante* found = nullptr;
    for (TFrameFlotante* panel : panels_)
        if (panel->IsShownOnScreen() && panel->GetScreenRect().Contains(p.x, p.y)) {
            // The search goes on after a docked hit, since a floating panel later in the list may
            // cover it.
            found = panel;
            if (wxGetTopLevelParent(panel) != &window_) break;  // floating ones lie above
        }
    return found;
}

static TFrameFlotante* WithFocus() {
    // Climbs from the focused control to the panel around it. The result may be null, so callers
    // check it with Has.
    for (wxWindow* w = wxWindow::FindFocus(); w; w = w->GetParent())
        if (auto* panel = dynamic_cast<TFrameFlotante*>(w)) return panel;
    return nullptr;
}

bool TGestorFormsPpal::Ejecuta_Comanda(int id, const char* param) {
    TFrameFlotante* const first = WithFocus();
    // The focused panel goes first, then the others in order until one has done the command; the
    // first isn't asked twice.
    if (Has(first) && first->Ejecuta_Comanda(id, param)) return true;
    bool done = false;
    ForEach([&](TFrameFlotante& p) { done = done || (&p != first && p.Ejecuta_Comanda(id, param)); });
    return done;
}

int TGestorFormsPpal::GetCommandState(int id, const char* param) const {
    if (TFrameFlotante* p = WithFocus(); Has(p))
        if (const int state = p->GetCommandState(id, param); state >= 0) return state;
    for (TFrameFlotante* p : panels_)
        if (const int state = p->GetCommandState(id, param); state >= 0) return state;
    return -1;
}

void TGestorFormsPpal::TranslateTexts() {
    ForEach([&](TFrameFlotante& p) {
        p.TranslateTexts();
        DString title;
        p.GetTitle(title);
        if (wxAuiPaneInfo& info = aui_.GetPane(&p); info.IsOk()) info.Caption(title);
    });
    aui_.Update();
}

// Window managers only keep a window above its owner when they saw the owner first.
void TGestorFormsPpal::RaiseFloating() {
    for (TFrameFlotante* p : panels_)
        if (const wxAuiPaneInfo& info = aui_.GetPane(p); info.IsOk() && info.frame && info.frame->IsShown()) {
            info.frame->Hide();
            info.frame->ShowWithoutActivating();
        }
}

bool TGestorFormsPpal::QueryClose() {
    bool allClose = true;
    // After the first refusal the other panels aren't asked. Nothing is closed here.
    ForEach([&](TFrameFlotante& p) { allClose = allClose && p.QueryClose(); });
    return allClose;
}

// The layout in the settings: the open panels, where each stands or stood, and the toolkit's own text.

static constexpr const char* kSection = "Panels";

void TGestorFormsPpal::SaveLayout() {
    DString open, known;
    for (const TFrameFlotante* p : panels_)
        if (p->command) {
            // Panels that close with live data are left out of the open ones unless the moving map
            // starts with the program. Their place is kept all the same.
            if (!p->closesWithLiveData || Config->Com.ActivateMovingMap_at_Start) open << p->command << ",";
            places_[p->command] = aui_.SavePaneInfo(aui_.GetPane(const_cast<TFrameFlotante*>(p)));
        }
    // Holds closed panels, too, so they come back where they stood.
    for (const auto& [command, place] : places_) {
        known << command << ",";
        Config->SetValorStr(kSection, DString() << "Panel" << command, DString(place));
    }
    Config->SetValorStr(kSection, "Known", known);
    Config->SetValorStr(kSection, "Open", open);
    Config->SetValorStr(kSection, "Layout", DString(aui_.SavePerspective()));
}

static std::vector<int> Numbers(const char* key) {
    DString t;
    Config->GetValorStr(kSection, key, t);
    std::vector<int> v;
    // "12,15," gives 12 and 15. The digits are skipped after each number, else 12 would also yield
    // 2; the test for the end keeps c++ from stepping over the closing zero.
    for (const char* c = t.c_str(); *c; c++)
        if (const int n = atoi(c); n > 0) {
            v.push_back(n);
            while (*c >= '0' && *c <= '9') c++;
            if (!*c) break;
        }
    return v;
}

bool TGestorFormsPpal::AnyMissing() const {
    return std::ranges::any_of(Numbers("Open"), [this](int command) { return !Busca(command); });
}

bool TGestorFormsPpal::ReadLayout(const std::function<void(int)>& open) {
    // The places are read before panels open, because Muestra_Frame looks them up.
    for (const int command : Numbers("Known")) {
        DString place;
        Config->GetValorStr(kSection, DString() << "Panel" << command, place);
        if (place.strlen()) places_[command] = wxString(place);
    }
    DString layout;
    for (const int command : Numbers("Open"))
        if (!Busca(command)) open(command);
    Config->GetValorStr(kSection, "Layout", layout);
    // Sizes of the docks; only when the text tells all panels that are there now.
    const wxString text = layout;
    // The semicolon ends the name, so "panel1" isn't taken for found in "panel12".
    const bool complete = std::ranges::all_of(panels_, [&](const TFrameFlotante* p) {
        return text.Contains(p == centre_ ? wxString("name=centro;") : "name=" + Nombre(*p) + ";");
    });
    if (complete && !panels_.empty()) {
        // False puts off the layout until the corrections below are made; the Update in
        // TranslateTexts then does it once.
        aui_.LoadPerspective(text, false);
        for (TFrameFlotante* p : panels_)
            if (wxAuiPaneInfo& info = aui_.GetPane(p); info.IsOk()) {
                // A pane may have been hidden when the text was saved, and a floating one may lie
                // on a screen that is gone.
                info.Show();
                if (info.IsFloating() && wxDisplay::GetFromPoint(info.floating_pos) == wxNOT_FOUND)
                    info.Dock();
            }
        if (centre_) aui_.GetPane(centre_).CenterPane();
        // The loaded text brings its old captions, perhaps in another language, so they are set
        // anew.
        TranslateTexts();
    }
    // Tells whether a layout was stored, even if it didn't fit the present panels and wasn't
    // applied.
    return layout.strlen() > 0;
}
