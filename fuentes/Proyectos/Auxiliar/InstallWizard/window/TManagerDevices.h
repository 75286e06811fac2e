#pragma once
#include <wx/bmpbndl.h>
#include <wx/gauge.h>
#include <wx/scrolwin.h>
#include <wx/textctrl.h>
#include <wx/timer.h>

#include "install/TBasePostExecute.h"
#include "install/TManagerUtils.h"
#include "window/LaunchParameters.h"
#include "window/WrittenText.h"
#include "window/wxCustomButton.h"

namespace downloader {

enum Estados {
    STAT_ERROR = -2,  // tells what went wrong, and offers a report to the maker
    STAT_NOTHING = -1,
    STAT_INIT = 0,                                // asks to plug the devices in
    STAT_SEARCH_DEVICES,                          // says that it searches
    STAT_UPDATE_DEVICES,                          // searches, then lists them
    STAT_SELECT_DEVICES,                          // the user ticks some
    STAT_CHECK_UNIT_TYPES_DEVICES,                // onto the memory card?
    STAT_CHECK_OVERWRITE_OPTIONAL_FILES_DEVICES,  // the overview map too?
    STAT_CHECK_OVERWRITE_FILES_DEVICES,           // files that are there already again?
    STAT_INSTALL_DEVICES = 8,
    STAT_INSTALLING_DEVICES,
    STAT_CANCELLED,
    STAT_END,
    STAT_STEP_ONE_INIT,  // the first program: looks for a newer downloader, and installs it
};

// The panel that fills the window, and the steps through which it leads the user.
//
// State_Machine lays the panel out for a step and begins its work. What takes time runs as the job of
// TManagerUtils; a timer shows its progress and goes on when it has ended. Buttons post their steps, so that
// they have returned to the toolkit by then.
class TManagerDevices : public wxPanel, private TBasePostExecute {
public:
    static constexpr int kWidth = 650, kHeight = 450;  // before they are Scaled

    TManagerDevices(wxWindow* frame, TManagerUtils& utils, TManagerComm& client);
    ~TManagerDevices() override;

    void State_Machine(Estados state);
    void SetError(const DString& text) { error_ = text; }
    void Login(const LaunchRecord& record);  // then the account's products, then the devices

    std::function<void()> Finished;  // the first program has done its part

private:
    // ---- Controls (TManagerDevices.cpp)
    void New_Controls();
    wxStaticText* NewText(const wxColour& colour, long style = 0);
    std::function<void()> Posting(void (TManagerDevices::*handler)());
    wxCustomButton* NewButton(const wxRect& place, const DString& label, const char* name,
                              void (TManagerDevices::*handler)());
    wxCustomButton* NewLink(const DString& label, const char* name, void (TManagerDevices::*handler)());
    wxBitmap Sized(const wxBitmapBundle& picture) const;  // as large as the letters ask for
    void PaintPictures();
    void Update_Botones();
    void Pinta_Campos();
    void ShowWait(const char* second);  // in the middle; a null text hides both lines
    void ShowMessage(const DString& text);
    void ShowSentences();  // above the list
    void ShowProgressText(const DString& text);
    void Show_Devices();
    wxString Pinta_text_Un_Producto() const;
    void Show_Window(const DString& text, const DString& first, const DString& second);
    void Hide_Window();
    void Hide_Background();
    void Show_Background();

    // ---- Steps (Steps.cpp)
    void RunJob(Job job, std::function<void(bool ok, const DString& error)> ended);
    void OnTimer();
    void RefreshProgressBar();
    void Update_Devices();
    void Update_Devices_2();
    void AskForMemory();
    void CheckTargets();
    void Install();
    void StepOne();
    void OnButton_1();  // "Close"
    void OnButton_2();  // "Update list"
    void OnButton_3();  // Next, or Cancel
    void OnButton_Win_OK() { Answer(true); }
    void OnButton_Win_NOOK() { Answer(false); }
    void Answer(bool first);
    void OnCheckBoxDevicesClick(size_t row, bool ticked);

    // ---- The phone, and the ways out (WifiAndSupport.cpp)
    void Show_Wifi();
    void Pinta_Texto_Error_Wifi();
    void ShowWifiForm(bool show);
    void OnButton_WIFI();
    void OnButton_WIFI_OK();
    void OnButton_WIFI_NOOK();
    void OnButton_Support();
    void OnButton_FAQ();
    void OnButton_Downloads();
    void OpenPage(const char* key);

    TManagerUtils& utils_;
    TManagerComm& client_;

    Estados state_ = STAT_NOTHING;
    bool initialised_ = false;  // an error is worth a report
    bool failed_ = false;
    DString error_;  // may hold a remark when nothing has failed

    std::function<void(bool, const DString&)> jobEnded_;
    TManagerUtils::DeviceRow* asked_ = nullptr;
    TargetSearch::Phone phone_;
    bool phoneConfigured_ = false, phoneFailed_ = false;

    std::vector<std::pair<wxWindow*, bool>> background_;  // behind a question: what was shown

    const wxBitmapBundle header_, footer_;
    wxStaticText *info_[2], *centre_[2], *noDevices_, *progressText_, *question_;
    wxTextCtrl* message_;  // what has ended, in as many lines as it takes
    wxScrolledWindow* list_;
    wxGauge* gauge_;
    wxCustomButton *central_, *next_, *update_, *downloads_, *first_, *second_;

    wxStaticText *wifiQuestion_, *wifiError_, *addressLabel_, *passwordLabel_;
    wxTextCtrl *address_, *password_;
    wxCustomButton *wifi_, *wifiOk_, *wifiCancel_;

    wxTimer timer_;
};

}  // namespace downloader
