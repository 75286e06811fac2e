#pragma once
#include "frames/shell/TGestorFormsPpal.h"

class TVisor_VarnoGPS;

// The panel that shows a web page. Its links may open files in the program and run scripts; a page that isn't
// trusted (online/WebLinks.h) runs nothing unless the user allows it.
class TCFrame_Web_Navigator : public TFrameFlotante {
public:
    // Shows a page, an address or a path, in the one panel; "" closes that. "$(VarnoGPSData)/web/..." are the
    // program's own pages, which run scripts. Without the web view an address goes to the user's browser.
    static void Start_Web_Navigator(TGestorFormsPpal& frames, TVisor_VarnoGPS& view, const char* page);
    // The same for a link that may come from anywhere: it runs nothing, nor leads to the program's own pages.
    static void ShowLinkedPage(TGestorFormsPpal& frames, TVisor_VarnoGPS& view, const char* address);

    explicit TCFrame_Web_Navigator(TVisor_VarnoGPS& view) : view_(view) {}
    ~TCFrame_Web_Navigator() override;

    void Init(const DString& page);

    void Construct() override;
    void GetTitle(DString& title) override;
    int GetDefaultPos() override;
    void GetRecomendedSizes(int& width, int& height) override { width = height = kRecommendedSize; }
    bool CanClose() override;
    void OnSize() override;
    void Datos_Modificados(TElementoGPS* changed, EFlgaDatosModificados what) override;

private:
    static constexpr int kRecommendedSize = 350;

    static void Show(TGestorFormsPpal& frames, TVisor_VarnoGPS& view, const TStringNomFitx& page);
    static bool ParseVarnoScript(TVisor_VarnoGPS& view, TStringNomFitx& page, DString& error);
    bool BeforeNavigate(const DString& address, const DString& target);
    void Later(std::function<void(TVisor_VarnoGPS&, const DString& page)> work);
    void ErrorWebPage();

    TVisor_VarnoGPS& view_;
    wxWindow* web_ = nullptr;
    DString shown_;  // the page that answers for the next link
    bool firstFailure_ = true;
};
