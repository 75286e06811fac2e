#pragma once
#include <memory>

#include "base/TMonitorProc.h"
#include "base/TStringNomFitx.h"
#include "vcl/forms/Forms.h"

class TButton;
class TLabel;
class TProgressBar;
class TTareaProcesosLentos;
class TTimer;

// Downloads one address while the user watches, and may cancel. False: it failed, which he has been told, or
// he has cancelled. One window may serve several downloads in turn.
class TForm_Esperar_URL : public TForm {
public:
    explicit TForm_Esperar_URL(TControl* owner = nullptr);
    ~TForm_Esperar_URL() override;
    void DeclareControls() override;

    bool Descarga_URL(const char* url, const TStringNomFitx& file, const char* subtitle,
                      DString* suggestedName = nullptr);
    bool Descarga_URL_Str(const char* url, DString& text, const char* subtitle);

    bool showErrors = true;

    TProgressBar* ProgressBar1 = nullptr;
    TLabel *LabelSubtitulo = nullptr, *LabelProgress = nullptr;
    TButton* BotCancelar = nullptr;
    TTimer* TimerProceso = nullptr;

private:
    bool Descarga_URL_Priv(const char* url, const char* subtitle);
    static bool func_descarga_internet(void* form, DString& error, TMonitorProc* monitor);
    void BotCancelarClick(TvclObject*);
    void TimerProcesoTimer(TvclObject*);

    DString url_;
    TStringNomFitx file_;  // empty: the reply is wanted as a text
    DString text_;         // that, or the name that the server suggests for the file
    TMonitorProc monitor_;
    std::unique_ptr<TTareaProcesosLentos> worker_;
};
