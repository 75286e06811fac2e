/*
 * Builds the panel's controls once, then shows, hides and relabels them as the steps change.
 * Update_Botones and Pinta_Campos work from state_, so it must be set before they are called.
 * Places are written for an unscaled panel of 650 by 450 and pass through Scaled. A question takes
 * the other parts out of sight: Show_Window has them noted in background_ with their visibility,
 * and Hide_Window brings them back from there.
 */
#include "window/TManagerDevices.h"

#include <wx/bmpbuttn.h>
#include <wx/checkbox.h>
#include <wx/dcclient.h>

#include "install/BuildRecord.h"
#include "install/Texts.h"
#include "vcl/toolkit/DesktopTheme.h"
#include "window/Look.h"
#include "window/Resources.h"

namespace downloader {

namespace {

constexpr int kW = TManagerDevices::kWidth, kH = TManagerDevices::kHeight;
constexpr int kLeft = 20, kTextWidth = kW - 65;
constexpr int kInfoTops[] = {80, 120}, kInfoHeight = 38, kCentreTops[] = {150, 170}, kCentreHeight = 20;
const wxRect kMessage(kLeft, kInfoTops[0], kTextWidth, 70), kUpdateNotice(kLeft, 150, kTextWidth, 150),
    kNoDevices(kLeft, 169, kTextWidth, 140), kProgressText(kLeft, 225, kTextWidth, 90),
    kQuestion(kLeft, 175, kTextWidth, 86);
// The gauge is centred: (650 - 300) / 2 puts its left edge at 175.
const wxRect kList(0, 160, kW - 10, 140), kGauge((kW - 300) / 2, 190, 300, 15);
constexpr int kRowHeight = 22, kRowLeft = 40, kBoxWidth = 30, kRowsWithoutScrolling = 5;
constexpr int kRightColumn = 2 * kW / 3, kLeftColumn = kW / 6;
const wxSize kButton(140, 30);
// Multiplied before dividing, since these are integers: 650 * 15 / 200 gives 48, while 15 / 200
// alone would give 0.
const wxRect kSeparator(kW * 15 / 200, 350, kW * 85 / 100, 1), kHelp(kW - 45, 78, 26, 26);

const wxColour kWhite(255, 255, 255), kDarkGreen(161, 180, 36), kGreen(161, 210, 36),
    kErrorOnDark(255, 125, 125), kSeparatorColour(175, 191, 71);
const wxCustomButton::Colours kMainColours{kDarkGreen, kGreen, kWhite, kWhite},
    kLinkColours{{}, {}, kDarkGreen, kGreen};

// White by day. Fields are darker than a dark panel, and would not be seen on their own colour.
wxColour Paper() { return CurrentTheme.IsDark() ? CurrentTheme.panel : CurrentTheme.window; }

}  // namespace

// Both references are kept, so utils and client must outlive the panel. The timer has the panel as
// its owner, which is why its events arrive at the handler bound below.
TManagerDevices::TManagerDevices(wxWindow* frame, TManagerUtils& utils, TManagerComm& client)
    : wxPanel(frame, wxID_ANY, wxDefaultPosition, Scaled(wxSize(kW, kH)), wxTAB_TRAVERSAL | wxBORDER_NONE,
              "panel"),
      utils_(utils),
      client_(client),
      header_(Picture("header")),
      footer_(Picture("footer")),
      timer_(this) {
    // Comes before New_Controls, which derives its bold font from this one and whose controls
    // inherit it.
    SetFont(Letters());
    // "Own" keeps the colour from being inherited; the message, the list and the help button
    // therefore set Paper themselves.
    SetOwnBackgroundColour(Paper());
    SetForegroundColour(CurrentTheme.text);
    Bind(wxEVT_PAINT, [this](wxPaintEvent&) { PaintPictures(); });
    Bind(wxEVT_TIMER, [this](wxTimerEvent&) { OnTimer(); });
    New_Controls();
}

TManagerDevices::~TManagerDevices() = default;

// ---- Controls

wxStaticText* TManagerDevices::NewText(const wxColour& colour, long style) {
    auto* text = new wxStaticText(this, wxID_ANY, "", {Scaled(kLeft), 0}, wxDefaultSize, style);
    text->SetForegroundColour(colour);
    text->Hide();
    return text;
}

// The second half of a double click must not answer what the first one has led to.
std::function<void()> TManagerDevices::Posting(void (TManagerDevices::*handler)()) {
    return [this, handler] {
        // clickedIn is taken at the click, not when the button is made. If the step has changed by
        // the time the handler's turn comes, the click is dropped. Where an answer leaves the step
        // unchanged, Answer checks that the question is still shown.
        PostExecuteF([this, handler, clickedIn = state_] {
            if (state_ == clickedIn) (this->*handler)();
        });
    };
}

wxCustomButton* TManagerDevices::NewButton(const wxRect& place, const DString& label, const char* name,
                                           void (TManagerDevices::*handler)()) {
    auto* button = new wxCustomButton(this, Scaled(place), kMainColours, wxCustomButton::Plain, Shown(label),
                                      name, Posting(handler));
    button->Hide();
    return button;
}

// A link gets no place here. It is handed to Write along with its sentence, as update_ is in
// ShowSentences.
wxCustomButton* TManagerDevices::NewLink(const DString& label, const char* name,
                                         void (TManagerDevices::*handler)()) {
    auto* link = new wxCustomButton(this, {}, kLinkColours, wxCustomButton::Underlined, Shown(label), name,
                                    Posting(handler));
    link->Hide();
    return link;
}

// The order of creation is also the order in which the Tab key visits the controls, so moving a
// block changes that too.
void TManagerDevices::New_Controls() {
    for (auto* lines : {info_, centre_})
        for (int i = 0; i < 2; i++) lines[i] = NewText(CurrentTheme.text);
    // The loop takes the members' addresses, because it is what gives these pointers their first
    // value.
    for (auto* text : {&noDevices_, &question_, &wifiQuestion_, &addressLabel_, &passwordLabel_})
        *text = NewText(CurrentTheme.text);
    progressText_ = NewText(CurrentTheme.text, wxALIGN_CENTRE_HORIZONTAL);
    wifiError_ = NewText(CurrentTheme.IsDark() ? kErrorOnDark : *wxRED);
    wifiQuestion_->SetFont(GetFont().Bold());

    message_ = new wxTextCtrl(this, wxID_ANY, "", Scaled(kMessage).GetPosition(), Scaled(kMessage).GetSize(),
                              wxTE_MULTILINE | wxTE_READONLY | wxBORDER_NONE, wxDefaultValidator, "message");
    message_->SetBackgroundColour(Paper());
    message_->SetForegroundColour(CurrentTheme.text);
    message_->Hide();
    list_ = new wxScrolledWindow(this, wxID_ANY, Scaled(kList).GetPosition(), Scaled(kList).GetSize(),
                                 wxVSCROLL, "scrolledWindowDev");
    list_->SetBackgroundColour(Paper());
    list_->Hide();
    gauge_ = new wxGauge(this, wxID_ANY, 100, Scaled(kGauge).GetPosition(), Scaled(kGauge).GetSize(),
                         wxGA_HORIZONTAL, wxDefaultValidator, "gauge");
    gauge_->Hide();

    const auto field = [this](int top, long style) {
        // Without wxTE_PROCESS_ENTER the field would send no wxEVT_TEXT_ENTER, and Enter would not
        // confirm the form.
        auto* edit = new wxTextCtrl(this, wxID_ANY, "", {0, Scaled(top)}, Scaled(wxSize(120, 24)),
                                    style | wxTE_PROCESS_ENTER);
        edit->Bind(wxEVT_TEXT_ENTER, [this](wxCommandEvent&) { OnButton_WIFI_OK(); });
        // Skip passes all other keys on to the field; without it nothing could be typed.
        edit->Bind(wxEVT_KEY_DOWN,
                   [this](wxKeyEvent& e) { e.GetKeyCode() == WXK_ESCAPE ? OnButton_WIFI_NOOK() : e.Skip(); });
        edit->Hide();
        return edit;
    };
    address_ = field(205, 0);
    password_ = field(235, wxTE_PASSWORD);

    const DString here = Text("Txt.MgrDevices.Txt.Link");
    const auto at = [](int left, int top) { return wxRect({left, top}, kButton); };
    central_ = NewButton({(kW - 330) / 2, 155, 330, 70}, "", "m_button_1", &TManagerDevices::OnButton_1);
    // Works while the button has the focus, which Update_Botones gives it whenever it is shown.
    central_->Bind(wxEVT_KEY_DOWN,
                   [this](wxKeyEvent& e) { e.GetKeyCode() == WXK_ESCAPE ? OnButton_1() : e.Skip(); });
    next_ = NewButton(at(kRightColumn, 375), Text("Txt.Button.Right.next"), "m_button_3",
                      &TManagerDevices::OnButton_3);
    update_ = NewLink(Text("Txt.Button.Left.update"), "m_button_update", &TManagerDevices::OnButton_2);
    downloads_ = NewLink(here, "m_button_downloads", &TManagerDevices::OnButton_Downloads);
    wifi_ = NewLink(here, "m_button_wifi", &TManagerDevices::OnButton_WIFI);
    wifiOk_ = NewButton(at(kLeftColumn + 20, 265), Text("Txt.Button.wifi.ok.next"), "m_button_WIFI_ok",
                        &TManagerDevices::OnButton_WIFI_OK);
    wifiCancel_ = NewButton(at(kRightColumn - 50, 265), Text("Txt.Button.wifi.nook.next"),
                            "m_button_WIFI_nook", &TManagerDevices::OnButton_WIFI_NOOK);
    // The two answers stay without labels until Show_Window sets them for its question.
    first_ = NewButton(at(kLeftColumn + 50, 265), "", "m_button_win_ok", &TManagerDevices::OnButton_Win_OK);
    second_ =
        NewButton(at(kRightColumn - 50, 265), "", "m_button_win_nook", &TManagerDevices::OnButton_Win_NOOK);

    // No member holds this button; the panel deletes it as its child. Its click calls the handler
    // directly, without Posting.
    auto* help =
        new wxBitmapButton(this, wxID_ANY, Sized(Picture("help")), Scaled(kHelp).GetPosition(),
                           Scaled(kHelp).GetSize(), wxBORDER_NONE, wxDefaultValidator, "m_button_faq");
    help->SetBackgroundColour(Paper());
    help->Bind(wxEVT_BUTTON, [this](wxCommandEvent&) { OnButton_FAQ(); });

    // A version of 0, or one that isn't a number, shows nothing. 307 becomes "v3.07".
    if (const int version = varnogpsdownloader_version.atoi()) {
        auto* text = NewText(kWhite);
        text->SetLabel(wxString::Format("v%d.%02d", version / 100, version % 100));
        // Starts 45 from the right edge, or further left if the text is wider than that, so that
        // its end isn't cut off.
        text->SetPosition({std::min(Scaled(kW - 45), Scaled(kW) - text->GetBestSize().x), Scaled(15)});
        text->Show();
    }
}

// Drawn in real pixels, then marked with the density so that its logical size stays right. If
// Scaled turns a width of 100 into 150 and the density is 2, the bitmap has 300 pixels and still
// takes up 150.
wxBitmap TManagerDevices::Sized(const wxBitmapBundle& picture) const {
    const double density = GetContentScaleFactor();
    wxBitmap sized = picture.GetBitmap(Scaled(picture.GetDefaultSize()) * density);
    sized.SetScaleFactor(density);
    return sized;
}

void TManagerDevices::PaintPictures() {
    wxPaintDC dc(this);
    const auto draw = [&](const wxBitmapBundle& picture, int left, int top) {
        dc.DrawBitmap(Sized(picture), Scaled(left), Scaled(top), true);
    };
    draw(header_, 0, 0);
    // The footer's top is the panel's height less its own, both before scaling, so that it ends at
    // the lower edge.
    if (!CurrentTheme.IsDark()) draw(footer_, 0, kH - footer_.GetDefaultSize().y);  // it begins white
    // Without a pen there is no outline, and the brush alone colours the thin bar.
    dc.SetPen(*wxTRANSPARENT_PEN);
    dc.SetBrush(kSeparatorColour);
    dc.DrawRectangle(Scaled(kSeparator));
}

// ---- What each step shows

void TManagerDevices::Update_Botones() {
    const auto label = [](wxCustomButton* button, const char* key) { button->SetLabel(Shown(Text(key))); };
    central_->Show(state_ == STAT_CANCELLED || state_ == STAT_END);
    next_->Show(state_ != STAT_ERROR && state_ != STAT_STEP_ONE_INIT);
    // During the installation the same button is the one that cancels, so it has to be enabled
    // then too.
    next_->Enable((state_ == STAT_SELECT_DEVICES && utils_.GetSelectedDevices() > 0) ||
                  state_ == STAT_INSTALLING_DEVICES);
    label(next_, state_ == STAT_INSTALLING_DEVICES ? "Txt.Button.Right.cancel" : "Txt.Button.Right.next");
    if (state_ == STAT_CANCELLED) label(central_, "Txt.Button.Central.CancelledEnd");
    if (state_ == STAT_END)
        label(central_, failed_ ? "Txt.Button.Central.NoOkEnd" : "Txt.Button.Central.OkEnd");
    if (central_->IsShown()) central_->SetFocus();
}

// Three cases: a null pointer hides both lines, an empty text shows "wait" with a blank second
// line, and a key puts its text there.
void TManagerDevices::ShowWait(const char* second) {
    if (second) {
        const auto line = [](int i) { return Scaled(wxRect(0, kCentreTops[i], kW, kCentreHeight)); };
        WriteCentred(*centre_[0], Shown(Text("Txt.MgrDevices.Txt.Wait")), line(0));
        WriteCentred(*centre_[1], Shown(*second ? Text(second) : DString()), line(1));
    } else {
        for (auto* text : centre_) text->Hide();
    }
}

void TManagerDevices::ShowMessage(const DString& text) {
    // ChangeValue sets the text without sending a change event; the insertion point then goes to
    // the start, so that a long message is seen from its beginning.
    message_->ChangeValue(Shown(text));
    message_->SetInsertionPoint(0);
    message_->Show();
}

void TManagerDevices::ShowProgressText(const DString& text) {
    WriteCentred(*progressText_, Shown(text), Scaled(kProgressText));
}

void TManagerDevices::ShowSentences() {
    const auto place = [](int i) { return Scaled(wxRect(kLeft, kInfoTops[i], kTextWidth, kInfoHeight)); };
    // An empty list asks for devices to be connected; otherwise the sentence names the product.
    Write(*info_[0],
          utils_.devices.empty() ? Shown(Text("Txt.MgrDevices.Txt.ConnectDevs")) : Pinta_text_Un_Producto(),
          place(0));
    Write(*info_[1], Shown(Text("Txt.MgrDevices.Txt.CheckDevs")), place(1), update_);
}

// Steps without a case here leave the controls as they are, because their own methods lay them
// out.
void TManagerDevices::Pinta_Campos() {
    switch (state_) {
        case STAT_INIT:
            Write(*info_[0], Shown(Text("Txt.MgrDevices.Txt.ConnectDevs")),
                  Scaled(wxRect(kLeft, kInfoTops[0], kTextWidth, kInfoHeight)));
            break;
        case STAT_SEARCH_DEVICES:
            ShowWait("Txt.MgrDevices.Txt.SearchDevs");
            break;
        case STAT_INSTALL_DEVICES:
        case STAT_CANCELLED:
        case STAT_END:
        case STAT_ERROR:
            // Forgets what a question had hidden. Otherwise Hide_Background would take the old
            // note for a current one, and Show_Background would bring back parts that are hidden
            // below.
            background_.clear();
            ShowWait(state_ == STAT_INSTALL_DEVICES ? "" : nullptr);
            for (wxWindow* gone :
                 std::initializer_list<wxWindow*>{info_[0], info_[1], update_, list_, noDevices_, downloads_,
                                                  wifiQuestion_, wifiError_, wifi_, gauge_, progressText_})
                gone->Hide();
            if (state_ == STAT_CANCELLED) ShowMessage(Text("Txt.MgrDevices.Txt.InstallationCancelled"));
            // The message stays visible beside the question about a report: it isn't among the
            // parts that Hide_Background hides, and it ends at 150 while the question begins at
            // 175.
            if (state_ == STAT_ERROR)
                ShowMessage(error_.strlen() ? error_ : Text("Txt.Button.Central.ErrorEnd"));
            // After a failure nothing is written here, and the error's message remains. After a
            // success error_ may add a remark on a line of its own.
            if (state_ == STAT_END && !failed_)
                ShowMessage(Text("Txt.MgrDevices.Txt.ProductInstalled")
                            << (error_.strlen() ? "\n" : "") << error_);
            break;
        case STAT_STEP_ONE_INIT:
            // Empty on the first pass while no newer version is known; StepOne calls this again
            // once the check has found one.
            if (utils_.IsNewVersion())
                Write(
                    *info_[0],
                    Shown(Text("Txt.MgrUtils.Warn_UpdateVarnoGPSUploader", {utils_.update.version.c_str()})),
                    Scaled(kUpdateNotice));
            break;
        default:
            break;
    }
}

// The sentence above the list.
wxString TManagerDevices::Pinta_text_Un_Producto() const {
    if (utils_.products.empty()) return {};
    const size_t count = utils_.products.size();
    wxString text = Shown(Text("Txt.MgrDevices.Txt.SelectDevs",
                               {count > 1 ? std::to_string(count) : "", utils_.products[0].name.c_str()}));
    // Three products put "3" into the text. A single one puts nothing there, and the empty
    // brackets and the double space that may remain are removed, the first of each only.
    if (count == 1) {  // where the number would stand
        text.Replace("()", "", false);
        text.Replace("  ", " ", false);
    }
    return text;
}

// Builds all rows anew from utils_.devices. Each box keeps its index for OnCheckBoxDevicesClick,
// so the list must be redrawn whenever the devices change.
void TManagerDevices::Show_Devices() {
    list_->DestroyChildren();
    // Back to the top before boxes are added, since children are placed relative to the part in
    // view.
    list_->Scroll(0, 0);
    const int rows = int(utils_.devices.size());
    list_->Show(rows > 0);
    if (!rows)
        return Write(*noDevices_,
                     Shown(Text("Txt.General.Txt.Warn.NoDevices", {Text("Txt.Button.Left.update").c_str()})),
                     Scaled(kNoDevices), downloads_);

    noDevices_->Hide();
    downloads_->Hide();
    const int rowHeight = Scaled(kRowHeight);
    // One scroll step is one row, and the range is the number of rows. Up to five rows get a range
    // of zero, and with it no scroll bar.
    if (rows > kRowsWithoutScrolling)
        list_->SetScrollbars(0, rowHeight, 0, rows);
    else
        list_->SetScrollbars(0, 0, 0, 0);
    for (int i = 0; i < rows; i++) {
        auto* box = new wxCheckBox(list_, wxID_ANY, "", {Scaled(kRowLeft), i * rowHeight});
        // SetLabelText shows a "&" in a device's name as it is; SetLabel would take it for a
        // shortcut mark.
        box->SetLabelText(Shown(utils_.devices[size_t(i)].name));
        box->SetValue(utils_.devices[size_t(i)].selected);
        box->SetFont(GetFont().Bold());
        box->SetForegroundColour(CurrentTheme.text);
        // As wide as the text plus the box itself, but at most 640 - 2 * 40 = 560 before scaling,
        // so that long names stay inside the list.
        box->SetSize(std::min(box->GetTextExtent(box->GetLabelText()).x + kBoxWidth,
                              Scaled(kList.width - 2 * kRowLeft)),
                     rowHeight);
        box->Bind(wxEVT_CHECKBOX,
                  [this, i](wxCommandEvent& event) { OnCheckBoxDevicesClick(size_t(i), event.IsChecked()); });
    }
}

// ---- Questions, which take the place of all else

void TManagerDevices::Show_Window(const DString& text, const DString& first, const DString& second) {
    Hide_Background();
    ShowWait(nullptr);
    Write(*question_, Shown(text), Scaled(kQuestion));
    first_->SetLabel(Shown(first));
    second_->SetLabel(Shown(second));
    first_->Show();
    second_->Show();
    first_->SetFocus();
}

void TManagerDevices::Hide_Window() {
    for (wxWindow* part : std::initializer_list<wxWindow*>{question_, first_, second_}) part->Hide();
    Show_Background();
}

void TManagerDevices::Hide_Background() {
    // Before the check below, so that Next is disabled even if the parts are hidden already.
    next_->Enable(false);
    // Only the first call takes the note. A second one would find all parts hidden and record
    // that, and Show_Background would then restore nothing.
    if (!background_.empty()) return;
    for (wxWindow* part :
         std::initializer_list<wxWindow*>{list_, info_[0], info_[1], update_, central_, wifiQuestion_,
                                          wifiError_, wifi_, noDevices_, downloads_}) {
        background_.emplace_back(part, part->IsShown());
        part->Hide();
    }
}

void TManagerDevices::Show_Background() {
    for (const auto& [part, shown] : background_) part->Show(shown);
    background_.clear();
    // Enabled regardless of how it was before. In Answer a change of step mostly follows and sets
    // it anew; only after the overwrite question does it stay enabled, to start the installation.
    next_->Enable();
}

}  // namespace downloader
