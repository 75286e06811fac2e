/*
 * Shows a number that belongs to somebody else and lets the user change it by dragging or typing.
 * Activate binds a field and a pointer to the number. A press starts the timer, mouse moves just
 * note the row, and the ticks change the number through SetValor, which writes through the pointer
 * and asks for a repaint. Painting leaves its text in painted_, against which Actualiza tests for
 * changes from outside. Until Activate is called, the pointer leads to unbound_.
 */
#include "frames/simulator/TFrame_Control_Parametro_Sim.h"

#include "base/TRegistroUsuario.h"
#include "base/TUnidades.h"
#include "canvas/TSkinVarnoGPS.h"
#include "drawing/IDCPaintBox.h"
#include "elements/TElementoGPS.h"
#include "elements/fields/TValCampo.h"
#include "vcl/TTimer.h"
#include "vcl/controls/TextControls.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/toolkit/DesktopTheme.h"

namespace {

struct Limits {
    TEnumCampo field;
    double step, minimum, maximum;
};
// A field that is to be dragged needs a row here: without one, CalculaLimits leaves the step and
// limits as they were.
constexpr Limits kLimits[] = {
    {CAMPO_Speed, 1.0 / 300, 0, 1000},
    {CAMPO_LiveAltitude, 0.02, 0, 20000},
    {CAMPO_LiveVerticalSpeed, 0.0005, -50, 50},
};

}  // namespace

TFrame_Control_Parametro_Sim::TFrame_Control_Parametro_Sim(TControl* parent) : TFrame(parent) {
    Create_wx(parent);
}

void TFrame_Control_Parametro_Sim::DeclareControls() {
    using Self = TFrame_Control_Parametro_Sim;
    Find(PaintBoxParam, "PaintBoxParam");
    Find(TimerSim, "TimerSim");
    Find(EditValor, "EditValor");
    DeclareEventVCL(&Self::PaintBoxParamPaint, "TFrame_Control_Parametro_Sim::PaintBoxParamPaint");
    DeclareEventVCL(&Self::TimerSimTimer, "TFrame_Control_Parametro_Sim::TimerSimTimer");
    DeclareEventVCL(&Self::PaintBoxParamDblClick, "TFrame_Control_Parametro_Sim::PaintBoxParamDblClick");
    DeclareEventVCL(&Self::EditValorExit, "TFrame_Control_Parametro_Sim::EditValorExit");
    DeclareEventVCL(&Self::PaintBoxParamMouseDown, "TFrame_Control_Parametro_Sim::PaintBoxParamMouseDown");
    DeclareEventVCL(&Self::PaintBoxParamMouseUp, "TFrame_Control_Parametro_Sim::PaintBoxParamMouseUp");
    DeclareEventVCL(&Self::PaintBoxParamMouseMove, "TFrame_Control_Parametro_Sim::PaintBoxParamMouseMove");
    DeclareEventVCL(&Self::EditValorKeyDown, "TFrame_Control_Parametro_Sim::EditValorKeyDown");
}

void TFrame_Control_Parametro_Sim::Activate(TEnumCampo field, std::variant<double*, float*> value) {
    field_ = field;
    value_ = value;
    CalculaLimits();
}

void TFrame_Control_Parametro_Sim::CalculaLimits() {
    for (const Limits& limits : kLimits)
        if (limits.field == field_) step_ = limits.step, minimum_ = limits.minimum, maximum_ = limits.maximum;
    EditValor->Visible = false;
}

double TFrame_Control_Parametro_Sim::GetValor() const {
    return std::visit([](const auto* value) -> double { return *value; }, value_);
}

void TFrame_Control_Parametro_Sim::SetValor(double number) {
    // A float target narrows the number, so GetValor may give back a slightly different one.
    std::visit([number]<class Number>(Number* value) { *value = Number(number); }, value_);
    PaintBoxParam->Invalidate();
}

DString TFrame_Control_Parametro_Sim::Text() const {
    TValCampo value;
    value.valor = GetValor();
    TParamsRetValCampo params{.con_unidad = true};
    TElementoGPS::Prepara_String_Campo_S(field_, value, params, Magnitud_Campo(field_));
    return value.texto;
}

void TFrame_Control_Parametro_Sim::Actualiza() {
    // Compares texts, not numbers: a change too small to show costs no repaint.
    if (Text() != painted_) PaintBoxParam->Invalidate();
}

void TFrame_Control_Parametro_Sim::PaintBoxParamPaint(TvclObject*) {
    constexpr int kFontSize = 20, kDraggedFontSize = 22, kTop = 2;
    IDCPaintBox dc(PaintBoxParam);
    const TColorIG back = dragging_ ? TColoresIG::Black : SkinVarnoGPS[TSkinVarnoGPS::Background];
    dc.Clear(back);
    dc.SetFont("Arial", ScaledForText(dragging_ ? kDraggedFontSize : kFontSize));
    dc.SetBkColor(back);
    dc.SetTextColor(dragging_ ? TColoresIG::White : SkinVarnoGPS[TSkinVarnoGPS::TextWin]);
    // Stored as it is drawn, so painted_ matches what Actualiza has to compare with.
    dc.TextOut(0, kTop, painted_ = Text());
}

// ---- Dragging

void TFrame_Control_Parametro_Sim::PaintBoxParamMouseDown(TvclObject*, TMouseButton, TShiftState, int,
                                                          int y) {
    // Both rows start out equal, so the ticks change nothing until the mouse has moved.
    downRow_ = mouseRow_ = y;
    TimerSim->Enabled = dragging_ = true;
    PaintBoxParam->Invalidate();
    // With the capture, moves and the release still arrive when a long drag leaves the box;
    // without the release the timer would run on.
    SetCaptureControl(PaintBoxParam);
}

void TFrame_Control_Parametro_Sim::PaintBoxParamMouseMove(TvclObject*, TShiftState, int, int y) {
    if (dragging_) mouseRow_ = y;
}

void TFrame_Control_Parametro_Sim::PaintBoxParamMouseUp(TvclObject*, TMouseButton, TShiftState, int, int) {
    SetCaptureControl(nullptr);
    TimerSim->Enabled = dragging_ = false;
    PaintBoxParam->Invalidate();
}

void TFrame_Control_Parametro_Sim::TimerSimTimer(TvclObject*) {
    constexpr int kFasterDown = 4;
    // Rows count downwards, so up is positive above the press. For the speed, 30 pixels above add
    // 30 / 300 = 0.1 a tick, and 30 below take off four times that, 0.4.
    if (const int up = downRow_ - mouseRow_)
        SetValor(std::clamp(GetValor() + up * step_ * (up < 0 ? kFasterDown : 1), minimum_, maximum_));
}

// ---- Typing

void TFrame_Control_Parametro_Sim::PaintBoxParamDblClick(TvclObject*) {
    if (!Registro.EsModoProto()) return;
    EditValor->Text = Text();
    EditValor->Visible = true;
    EditValor->SetFocus();
    EditValor->SelectAll();
}

void TFrame_Control_Parametro_Sim::EditValorExit(TvclObject*) {
    // Hiding the box can take its focus away and call this again; since Visible is cleared first,
    // the second call ends here.
    if (!EditValor->Visible) return;
    EditValor->Visible = false;
    // The way back from Text: the typed number is in the user's units, and the field's magnitude
    // tells how to make it metric.
    SetValor(Unidades.Convierte_a_Metrico(Datof(DString(EditValor->Text), true), Magnitud_Campo(field_)));
}

void TFrame_Control_Parametro_Sim::EditValorKeyDown(TvclObject*, unsigned short& key, TShiftState) {
    constexpr unsigned short kEnter = 13, kEscape = 27;
    if (key == kEnter || key == kEscape) EditValorExit(nullptr);
}
