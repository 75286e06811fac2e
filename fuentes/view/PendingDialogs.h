#pragma once
#include <functional>
#include <vector>

#include "base/DString.h"
#include "base/Vectors.h"
#include "elements/lifetime/RefElemento.h"

class TVisor_VarnoGPS;
struct TOpenFileNameVarnoPriv;
enum ETipoArchivo : int;

// What the map view waits for, or is to do next.
enum EDlgStatVisor : int {
    DLG_None = 0,
    DLG_Open = 9,
    DLG_Save = 17,
    DLG_AskSaveAndClose = 18,
    DLG_SaveAndClose = 19,
    DLG_ClearAndEnd = 20,
    DLG_Clear = 21,
    DLG_OpenNamed = 32,
    DLG_Text = 44,
    DLG_SaveQuestionShown = 52,
};

// The questions of commands, and the steps that follow them.
//
// The desktop asks modally: the answer is there when the call returns. A user interface that can't wait sets
// the hooks, shows the question, and gives the answer to one of the `End` operations later. A command is
// written for both by handing its second step to AskText.
class PendingDialogs {
public:
    explicit PendingDialogs(TVisor_VarnoGPS& view) : view_(view) {}

    std::function<void(TOpenFileNameVarnoPriv&)> onFileOpen;
    std::function<void(const char* caption, const char* prompt, const DString& text, const char* unit,
                       int kind)>
        onInput;
    std::function<void(const char* caption, const char* prompt, const DString& text)> onInputTime;
    std::function<void(const char* prompt, const char* caption, const VectorS<DString>&, int chosen)>
        onRadios;
    std::function<void(const char* question)> onSaveQuestion;
    std::function<void(EDlgStatVisor)> onStep;  // the next one begins
    std::function<int(int page, const char* text, TElementoGPS*)> onClosePages;

    // `step` runs with the text once the user has confirmed it.
    void AskText(const char* prompt, DString text, std::function<void(const DString&)> step,
                 bool time = false);
    // True: confirmed, or asked for later; `later` tells which.
    bool Show_Dialog_Input(const char* prompt, const char* caption, DString& text, bool& later, int kind = 0,
                           const char* unit = nullptr);
    bool Show_Dialog_Input_Time(const char* prompt, const char* caption, DString& text, bool& later);
    bool Ejecuta_Dialog_Radios(const VectorS<DString>& options, int& chosen, const char* prompt,
                               const char* caption,
                               bool& later);                  // false when it is asked for later
    bool AskFileLater(ETipoArchivo type, const char* title);  // false: there is no hook for it
    int ClosePagesUI(int page, const char* text, TElementoGPS* e);

    void EndMessageBoxC(int answer);
    int EndFileOpen(int result, const char* file, int filterIndex);  // result 1: a file was chosen
    void EndInputTextC(int button, const DString& text);             // button 1: OK

    // Steps run from the last one pushed to the first, until one waits for an answer or is cancelled.
    void PushDlgStats(EDlgStatVisor step, TElementoGPS* e, const char* text = "");
    void PopDlgStats();
    void CancelDlgStats();
    EDlgStatVisor Waiting() const { return waiting_; }

private:
    struct TElemPilaDlgStats {
        EDlgStatVisor step;
        RefElemento element;
        DString text;
    };
    void Run(const TElemPilaDlgStats& next);
    void Save(TElementoGPS& e, bool close);
    void AskSaveCloseFile(TElementoGPS& e);
    void Answered(int answer);
    void SaveUnderName(TElementoGPS& e, const char* file, int filterIndex, bool close);

    TVisor_VarnoGPS& view_;
    std::vector<TElemPilaDlgStats> stack_;
    EDlgStatVisor waiting_ = DLG_None;
    RefElemento element_;
    DString filter_;  // of the file dialog: "description|pattern|..."
    std::function<void(const DString&)> textStep_;
};
