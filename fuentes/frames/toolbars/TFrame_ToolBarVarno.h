#pragma once
#include <functional>

#include "frames/toolbars/TToolBarsVarno.h"
#include "vcl/forms/Forms.h"
#include "view/commands/CommandRow.h"

class TDragDropDataZKV;
class TFrame_Combo_Escala;
class TPaintBox;
class TTimer;

// A toolbar: one or more bars of buttons, each made of a command set. Main thread only.
//
// It fills its parent, a panel of its own, and gives that the height (when vertical, the width) of its bars;
// as a control of a container with a Layout it takes that room itself. Commands and their states are the main
// window's, unless the owner takes them:
//
//     toolbar = new TFrame_ToolBarVarno(PanelToolBar);
//     toolbar->onCommand = [this](int id, const char*) { Run(id); };
//     toolbar->onState = [this](int id, const char*) { return CommandState{true, id == tool_}; };
//     toolbar->Crea_Botones(0, TFrame_ToolBarVarno::kFixedSet, &commands, view);
class TFrame_ToolBarVarno : public TFrame {
public:
    static constexpr int kFixedSet = -1;  // a kind of set that the user can't edit
    static constexpr int kNoCommand = -1;
    static constexpr int kButtonHeight = 24;

    explicit TFrame_ToolBarVarno(TControl* parent);
    ~TFrame_ToolBarVarno() override;
    void DeclareControls() override;

    // Builds a bar anew, from a copy of the set; null: the program's set of that kind. The view may be null.
    void Crea_Botones(int bar, int kind, const TVectorComandas* set, TVisor_VarnoGPS* view,
                      int buttonHeight = kButtonHeight, bool captions = false, bool visible = true);
    void Actu_Botones();                        // asks for all states; paints only when one has changed
    bool SetBarVisible(int bar, bool visible);  // true: it changed
    bool SetBarsVisible(std::initializer_list<bool> visible);                // from the first bar on
    int Thickness() const { return bars.Height() ? bars.Height() + 1 : 0; }  // with the line along its edge
    void SetToolName(int bar, const char* caption);
    void SetColors(TColorIG background, TColorIG text);
    void UseSkinColors();
    void SetVertical(bool vertical) { bars.vertical = vertical; }  // before the bars are built
    void SetComboEscala(double scale, double reference, const char* mapName);
    void EjecutaComandaRep(int command);  // runs it again and again, until kNoCommand

    // An element of a panel that has a file becomes a favourite. False: the point isn't over the toolbar.
    bool TakeDrag(TDragDropDataZKV& drag);

    std::function<void(int command, const char* param)> onCommand;
    std::function<CommandState(int command, const char* param)> onState;
    std::function<void(float scale)> onScale;  // chosen in the scale box
    std::function<void(int thickness)> onFit;  // instead of sizing the parent
    TToolBarsVarno bars;
    TPaintBox* PaintBox = nullptr;
    int paints = 0;

private:
    void AddToolCommand(TToolBarZKV& bar, const TItemComanda& item);
    TFrame* NewFrame(int command);
    bool Actu_Tool(TToolButtonZKV& button);
    bool UpdateUndoButton(TToolButtonZKV& button);
    void doUnStrongUndoBot(void*);
    void RevisaHeight();
    void Ejecuta_Comanda(TItemComanda command);
    void ShowMenu(const TVectorComandas& menu, const TPointIG& at);
    void ShowRest(const TToolBarZKV& bar);  // what has no room on it
    void ShowHint();

    void PaintBoxPaint(TvclObject*);
    void PaintBoxMouseDown(TvclObject*, TMouseButton button, TShiftState, int x, int y);
    void PaintBoxMouseUp(TvclObject*, TMouseButton button, TShiftState, int x, int y);
    void PaintBoxMouseMove(TvclObject*, TShiftState, int x, int y);
    void PaintBoxMouseLeave(TvclObject*);
    void WindowActivated(wxActivateEvent& e);
    void PaintBoxContextPopup(TvclObject*, const TPointIG& point, bool& handled);
    void PaintBoxDragOver(TvclObject*, TvclObject* source, int, int, TDragState, bool& accept);
    void PaintBoxDragDrop(TvclObject*, TvclObject* source, int, int);
    void TimerComandaPulsadaTimer(TvclObject*);

    TTimer* TimerComandaPulsada = nullptr;
    TVisor_VarnoGPS* view_ = nullptr;
    int repeating_ = kNoCommand;
    double lastRepeat_ = 0;  // tick count
    bool watchingUndo_ = false;
};
