#include "dialogs/TForm_Notificaciones.h"

#include "vcl/TTimer.h"
#include "vcl/controls/TextControls.h"
#include "vcl/forms/Layout.h"

namespace {

constexpr int margin = 10, text_height = 18, link_height = 20;
constexpr int closed_height = 20, open_height = 150, step = 10;

class TLabelHiper : public TLabel {
public:
    explicit TLabelHiper(const char* data) : data(data) {
        DatosDFM.FontColor = static_cast<int>(TColoresIG::LtRed.color);
        constexpr TCursor hand = -7;
        Cursor = hand;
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
    const int room = ClientWidth - 2 * margin;
    label->Parent = this;
    label->SetLabelText(DString(text));
    label->Wrap(room);
    const wxSize size = label->GetTextExtent(label->GetLabelText());
    const int width = std::min(size.x, room);
    SetRectVCL(*label, {right ? margin + room - width : margin, nextLine_, width, size.y});
    nextLine_ += std::max(leastHeight, size.y);
}

void TForm_Notificaciones::AnyadeTexto(const char* text) { AddLine(new TLabel, text, false, text_height); }

void TForm_Notificaciones::AnyadeHiper(const char* text, const char* data, bool right) {
    auto* link = new TLabelHiper(data);
    AddLine(link, text, right, link_height);
    link->OnClick.AddEvent_RunTime({&TForm_Notificaciones::OnClickLabel, this});
}

void TForm_Notificaciones::Start() {
    height_ = closed_height;
    targetHeight_ = std::max(open_height, nextLine_);
    closing_ = false;
    Caption = title;
    Posiciona_Form();
    ShowWithoutActivating();
    Timer->Enabled = true;
}

void TForm_Notificaciones::Reset() {
    Timer->Enabled = false;
    Hide();
    for (int i = Controles().Numero() - 1; i >= 0; i--)
        if (&Controles()[i] != Timer) delete &Controles()[i];
    nextLine_ = 0;
}

void TForm_Notificaciones::Posiciona_Form() {
    ClientHeight = height_;
    const wxRect around = GetParent() ? GetParent()->GetRect() : wxRect();
    Move(around.GetPosition() + around.GetSize() - GetSize());
}

void TForm_Notificaciones::TimerTimer(TvclObject*) {
    if (targetHeight_ <= 0) return;
    TTempsUTC now;
    now.Set_Ahora();
    if (closing_) {
        height_ -= step;
        Posiciona_Form();
        if (height_ >= closed_height) return;
        Timer->Enabled = false;
        Close();
    } else if (height_ < targetHeight_) {
        height_ += step;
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
