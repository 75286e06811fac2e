#pragma once
#include <functional>
#include "vcl/forms/Forms.h"

class TCheckBox;
class TComboBox;
class TLabel;
class TRadioButton;
class TRadioGroup;

// Asks how a rectangle of the map is to be printed, while the user goes on working with the map.
//
// Its owner sets the members and calls Init. They follow every change, and hold what was chosen when `onEnd`
// is called. Paper and printer are in PrinterSetup.h.
class TForm_Imprimir_Mapa : public TForm {
public:
    explicit TForm_Imprimir_Mapa(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    static constexpr double kFitToPaper = -1;

    // N of 1:N; 0 or less fits the rectangle to the paper. Init adds a little, so that all of it fits, and
    // shows three figures of that.
    double scale = kFitToPaper;
    bool landscape = true, severalPages = false;
    std::function<void()> onPreview;           // something changed
    std::function<bool(DString& text)> check;  // whether it can be printed so, and what there is to say
    // once, with ANSWER_Ok or ANSWER_Cancel; the form is hidden by then
    std::function<void(int result)> onEnd;

    void Init();  // fills and shows it

    TRadioButton *RadioButtonFitToPaper = nullptr, *RadioButtonWithScale = nullptr;
    TLabel *LabelUnoDosPuntos = nullptr, *LabelError = nullptr;
    TComboBox* ComboBoxScale = nullptr;
    TCheckBox* CheckBoxMultiplesPaginas = nullptr;
    TRadioGroup* RadioGroupOrientacion = nullptr;

private:
    void RadioButtonFitToPaperClick(TvclObject*) { ComboBoxScaleChange(this); }
    void RadioButtonWithScaleClick(TvclObject*) { ComboBoxScaleChange(this); }
    void ComboBoxScaleChange(TvclObject*);
    void CheckBoxMultiplesPaginasClick(TvclObject*);
    void RadioGroupOrientacionClick(TvclObject*);
    void BotonSelectImpresoraClick(TvclObject*);
    void BotOkClick(TvclObject*);
    void FormClose(TvclObject*, TCloseAction&);
    void FormMouseWheel(TvclObject*, TShiftState, int, TPointIG&, bool& handled) { handled = true; }

    bool Lee_Escala();  // false: it is no number, and the scale stays
    void ActuEnableEscala();
    void RepintarPreview();

    bool open_ = false, isScaleRead_ = true;
};
