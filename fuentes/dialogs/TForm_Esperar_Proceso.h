#pragma once
#include "base/TTemps.h"
#include "base/Vectors.h"
#include "base/threads/TProcesosLentos.h"
#include "dialogs/TFrame_Esperar_SubProceso.h"

class TButton;
class TLabel;
class TPanel;
class TTimer;

// The window that shows while a slow job runs: what it does, how far each part of it is, and a button to
// cancel.
//
// It closes by itself when the job has ended. A job that was cancelled and hasn't moved for two minutes is
// given up. Jobs that end soon show no window at all (TProcesosLentos.h).
class TForm_Esperar_Proceso : public TForm {
public:
    TForm_Esperar_Proceso();
    ~TForm_Esperar_Proceso() override;
    void DeclareControls() override;

    static void InitCallbacks(wxWindow* = nullptr);  // once, before the first job
    static bool CancelCurrent();                     // asks the running job to end; false: there is no window

    // Returns when the window has closed; without `modal` at once.
    void Display_Proceso(TMonitorProc& m, const char* text, const char* title, bool& notResponding,
                         bool modal);
    void Actualiza_Monitores();
    void PostCloseFromThread() { PostExecuteF(&TForm_Esperar_Proceso::evCloseFromThread); }
    void evCloseFromThread(void*);  // the job's thread is done

    void BotCancelarClick(TvclObject*);
    void TimerVentanaEsperarTimer(TvclObject*);
    void FormCloseQuery(TvclObject*, bool& may);

    static inline double LongestWait = 120;  // seconds for a cancelled job to end

    const VectorP<TFrame_Esperar_SubProceso>& Frames() const { return frames_; }

    TLabel* LabelDescripcion = nullptr;
    TButton* BotCancelar = nullptr;
    TTimer* TimerVentanaEsperar = nullptr;
    TPanel *PanelMonitores = nullptr, *PanelInferior = nullptr, *PanelSuperior = nullptr;

private:
    TMonitorProc* monitor_ = nullptr;
    int position_ = -1;    // the last one seen
    TTemps64_UTC change_;  // when that was, or when the job was cancelled
    bool notResponding_ = false;
    DString text_;
    VectorP<TFrame_Esperar_SubProceso> frames_{3, 3};
    int updates_ = 0, ticks_ = 0;
};
