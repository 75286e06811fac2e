#pragma once
#include <functional>
#include "base/TTemps.h"
#include "vcl/forms/Forms.h"

class TLabel;
class TTimer;

// A few lines of news that slide up in the lower right corner of an area, stay a while and slide down. The
// window is as large as its lines.
//
// The owner sets the members, adds the lines from the top, and calls Start; after Reset it may do so again.
class TForm_Notificaciones : public TForm {
public:
    explicit TForm_Notificaciones(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    DString title;
    wxRect area;             // on the screen; empty: the main window
    double displayTime = 0;  // seconds that it stays fully open
    // of a link; the window has closed
    std::function<void(TForm_Notificaciones&, const DString& data)> onClick;

    void AnyadeTexto(const char* text);
    void AnyadeHiper(const char* text, const char* data, bool right);
    void Start();
    void Reset();                        // hides it, and removes the lines
    void PlaceIn(const wxRect& area);    // also while it stands
    bool ReplaceText(const char* text);  // while it stands, which isn't longer for that; false: it doesn't

    TTimer* Timer = nullptr;

private:
    void TimerTimer(TvclObject*);
    void RemoveLines();
    void FitToLines();
    void OnClickLabel(TvclObject* sender);
    void Posiciona_Form();
    void AddLine(TLabel* label, const char* text, bool right, int leastHeight);

    int width_ = 0, height_ = 0, targetHeight_ = 0, nextLine_ = 0, widest_ = 0, fullWidth_ = 0;  // pixels
    bool closing_ = false;
    TTempsUTC openSince_;
};
