// The panel's form for a phone, its report to the maker's support, and the pages that it opens.
#include <wx/app.h>
#include <wx/msgdlg.h>

#include "base/System.h"
#include "install/BuildRecord.h"
#include "install/SharedSettings.h"
#include "install/Texts.h"
#include "net/http/HttpTransfer.h"
#include "window/Look.h"
#include "window/Resources.h"
#include "window/SupportReport.h"
#include "window/TManagerDevices.h"

namespace downloader {

namespace {

constexpr int kW = TManagerDevices::kWidth, kLeft = 20, kTextWidth = kW - 65, kQuestionTop = 315,
              kLineHeight = 30;
constexpr int kFieldWidth = 120, kAddressTop = 205, kPasswordTop = 235, kLabelDrop = 3, kGap = 10;
const wxRect kInstructions(kLeft, 104, kTextWidth, 94);

}  // namespace

// ---- The phone

void TManagerDevices::Show_Wifi() {
    Write(*wifiQuestion_, Shown(Text("Txt.MgrDevices.Txt.Connect")),
          Scaled(wxRect(kLeft, kQuestionTop, kTextWidth, kLineHeight)), wifi_);
}

void TManagerDevices::Pinta_Texto_Error_Wifi() {
    wifiError_->Hide();
    const int left = wifi_->GetRect().GetRight() + Scaled(kGap);
    if (phoneFailed_)
        Write(*wifiError_, Shown(Text("Txt.MgrDevices.Err.Txt.Connect")),
              {left, Scaled(kQuestionTop), Scaled(kW) - left, Scaled(kLineHeight)});
}

void TManagerDevices::ShowWifiForm(bool show) {
    for (wxWindow* part : std::initializer_list<wxWindow*>{addressLabel_, passwordLabel_, address_, password_,
                                                           wifiOk_, wifiCancel_})
        part->Show(show);
    if (!show) {
        Show_Background();
        ShowSentences();  // the instructions stood in the place of one
        wifiError_->Hide();
        return;
    }
    Hide_Background();
    Write(*info_[1], Shown(Text("Txt.MgrDevices.Txt.Connect.FTP")), Scaled(kInstructions));
    // A column of labels and one of fields, together in the middle.
    const auto label = [](wxStaticText& text, const char* key, int top) {
        Write(text, Shown(Text(key)), Scaled(wxRect(kLeft, top + kLabelDrop, kTextWidth, kLineHeight)));
        return text.GetSize().x;
    };
    const int labels = std::max(label(*addressLabel_, "Txt.MgrDevices.Txt.IPFTP", kAddressTop),
                                label(*passwordLabel_, "Txt.LoginDialog.Txt.Pwd", kPasswordTop));
    const int left = (Scaled(kW - kGap - kFieldWidth) - labels) / 2;
    for (wxStaticText* text : {addressLabel_, passwordLabel_}) text->Move(left, text->GetPosition().y);
    address_->Move(left + labels + Scaled(kGap), Scaled(kAddressTop));
    password_->Move(left + labels + Scaled(kGap), Scaled(kPasswordTop));
}

void TManagerDevices::OnButton_WIFI() {
    if (address_->IsShown() || state_ < STAT_UPDATE_DEVICES || state_ > STAT_SELECT_DEVICES) return;
    address_->ChangeValue(SharedValue(keys::kPhoneAddress));
    password_->ChangeValue(SharedValue(keys::kPhonePassword));
    ShowWifiForm(true);
    address_->SetFocus();
}

void TManagerDevices::OnButton_WIFI_OK() {
    phone_.address = DString(address_->GetValue().Trim().Trim(false));
    phone_.password = DString(password_->GetValue().Upper());
    phoneConfigured_ = phone_.address.strlen() && phone_.password.strlen();
    if (!phoneConfigured_) {
        (phone_.address.strlen() ? password_ : address_)->SetFocus();
        return WriteCentred(*wifiError_, Shown(Text("Txt.MgrDevices.Txt.Fill.Fields.FTP")),
                            Scaled(wxRect(0, kQuestionTop, kW, kLineHeight)));
    }
    SetSharedValue(keys::kPhoneAddress, phone_.address);
    SetSharedValue(keys::kPhonePassword, phone_.password);
    ShowWifiForm(false);
    State_Machine(STAT_UPDATE_DEVICES);
}

void TManagerDevices::OnButton_WIFI_NOOK() {
    phoneConfigured_ = false;
    ShowWifiForm(false);
    State_Machine(STAT_UPDATE_DEVICES);
}

// ---- Ways out

void TManagerDevices::OnButton_Support() {
    const TStringNomFitx logs = ZipLogs(client_.WorkingFolder());
    const std::string address = SharedValue(keys::kSupportAddress).c_str();
    const auto byHand = [address, file = std::string(logs)] {
        if (!wxTheApp) return;
        wxTheApp->CallAfter([=] {
            wxMessageBox(Shown(Text("Txt.MgrComm.Err.Mail.NoProgram", {address, file})),
                         Varno_GPS_InstallWizard_Title, wxOK | wxICON_WARNING);
        });
    };
    Mac_SendMailFull(logs.c_str(), address.c_str(),
                     "VarnoGPSDownloader Support: ", SupportMail(error_, utils_.products).c_str(), byHand);
}

void TManagerDevices::OnButton_FAQ() { OpenPage(keys::kHelpPage); }
void TManagerDevices::OnButton_Downloads() { OpenPage(keys::kDownloadsPage); }

void TManagerDevices::OpenPage(const char* key) {
    const DString page = SharedValue(key);
    DString reason = page;
    if (!LeadsNowhere(HostOf(page), &reason) && Mac_ExecuteTask(nullptr, page, false)) return;
    wxMessageBox(Shown(Text("Txt.MgrDevices.Err.Txt.Connect") << "\n\n"
                                                              << reason),
                 wxGetTopLevelParent(this)->GetLabel(), wxOK | wxICON_ERROR, this);
}

}  // namespace downloader
