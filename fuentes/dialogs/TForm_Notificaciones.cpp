#include "dialogs/TForm_Notificaciones.h"

#include "vcl/TTimer.h"
#include "vcl/controls/TextControls.h"
#include "vcl/forms/Layout.h"

namespace {

constexpr int kMargin = 10, kTextHeight = 18, kLinkHeight = 20;
constexpr int kClosedHeight = 20, kStep = 10, kButtonsOfTitle = 110;

class TLabelHiper : public TLabel {
public:
    explicit TLabelHiper(const char* data) : data(data) {
        DfmData.FontColor = static_cast<int>(TColoresIG::LtRed.color);
        constexpr TCursor kHand = -7;
        Cursor = kHand;
    }
    const DString data;
};

}  // namespace

void TForm_Notificaciones::DeclareControls() {
    Find(Timer, "Timer");
    DeclareEventVCL(&TForm_Notificaciones::TimerTimer, "TForm_Notificaciones::TimerTimer");
}

// The form takes the label over. A long text goes on in further lines.
void TForm_Notificaciones::AddLine(TLabel* label, const char* text, bool right, int leastHeight) {
    if (!fullWidth_) fullWidth_ = ClientWidth;
    const int room = fullWidth_ - 2 * kMargin;
    label->Parent = this;
    label->SetLabelText(DString(text));
    label->Wrap(room);
    const wxSize size = label->GetTextExtent(label->GetLabelText());
    const int width = std::min(size.x, room);
    SetRectVCL(*label, {right ? kMargin + room - width : kMargin, nextLine_, width, size.y});
    widest_ = std::max(widest_, right ? room : width);
    nextLine_ += std::max(leastHeight, size.y);
}

void TForm_Notificaciones::AnyadeTexto(const char* text) { AddLine(new TLabel, text, false, kTextHeight); }

void TForm_Notificaciones::AnyadeHiper(const char* text, const char* data, bool right) {
    auto* link = new TLabelHiper(data);
    AddLine(link, text, right, kLinkHeight);
    link->OnClick.AddEvent_RunTime({&TForm_Notificaciones::OnClickLabel, this});
}

void TForm_Notificaciones::Start() {
    height_ = kClosedHeight;
    FitToLines();
    closing_ = false;
    Caption = title;
    Posiciona_Form();
    ShowWithoutActivating();
    Timer->Enabled = true;
}

void TForm_Notificaciones::FitToLines() {
    targetHeight_ = std::max(nextLine_ + kMargin, kClosedHeight);
    const int titleBar = GetTextExtent(title.c_str()).x + FromDIP(kButtonsOfTitle);
    width_ = std::max(widest_ + 2 * kMargin, std::min(titleBar, fullWidth_));
}

bool TForm_Notificaciones::ReplaceText(const char* text) {
    if (!Timer->Enabled || closing_) return false;
    RemoveLines();
    AnyadeTexto(text);
    FitToLines();
    height_ = std::min(height_, targetHeight_);
    Posiciona_Form();
    return true;
}

void TForm_Notificaciones::Reset() {
    Timer->Enabled = false;
    Hide();
    RemoveLines();
}

void TForm_Notificaciones::RemoveLines() {
    for (int i = ChildControls().Numero() - 1; i >= 0; i--)
        if (&ChildControls()[i] != Timer) delete &ChildControls()[i];
    nextLine_ = kMargin, widest_ = 0;
}

void TForm_Notificaciones::PlaceIn(const wxRect& place) {
    if (std::exchange(area, place) != place && Timer->Enabled) Posiciona_Form();
}

void TForm_Notificaciones::Posiciona_Form() {
    SetClientSize(width_, height_);
    const wxRect around = !area.IsEmpty() ? area : GetParent() ? GetParent()->GetRect() : wxRect();
    Move(around.GetPosition() + around.GetSize() - GetSize());
}

void TForm_Notificaciones::TimerTimer(TvclObject*) {
    if (targetHeight_ <= 0) return;
    TTempsUTC now;
    now.Set_Ahora();
    if (closing_) {
        height_ -= kStep;
        Posiciona_Form();
        if (height_ >= kClosedHeight) return;
        Timer->Enabled = false;
        Close();
    } else if (height_ < targetHeight_) {
        height_ = std::min(height_ + kStep, targetHeight_);
        Posiciona_Form();
        openSince_ = now;
    } else {
        closing_ = now - openSince_ > displayTime;
    }
}

void TForm_Notificaciones::OnClickLabel(TvclObject* sender) {
    const auto* link = dynamic_cast<TLabelHiper*>(sender);
    if (!link || !onClick) return;
    Timer->Enabled = false;
    Close();
    CallAfter([this, data = link->data] { onClick(*this, data); });  // the owner may remove the label
}
