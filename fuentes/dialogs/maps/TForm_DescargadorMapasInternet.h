/*
 * Declares the download window and the kinds of elevation model it can fetch. Callers use Ejecuta,
 * which returns once the window has ended, or Decide_Descargador to get just the downloader.
 */
#pragma once
#include <memory>

#include "base/TStringNomFitx.h"
#include "vcl/forms/Forms.h"

class TButton;
class TDescargadorMapas;
class TLabel;
class TProgressBar;
class TTareaProcesosLentos;
class TTimer;
struct TRectCoord;

// MAPS_Dted0 is never tested for: it is what Decide_Descargador is left with when neither of the
// other sources is chosen.
enum TMapasInternet : int {
    MAPS_Dted0 = 2,
    MAPS_Srtm3 = 3,
    MAPS_Finest = 4,  // of these three, that covers the area
    MAPS_Srtm1 = 5,
};

// Downloads an elevation model for an area. Closing the window cancels the download, and waits for its end.
class TForm_DescargadorMapasInternet : public TForm {
public:
    explicit TForm_DescargadorMapasInternet(TControl* owner = nullptr);
    // Defined in the .cpp, where the types held by the unique_ptr members are complete.
    ~TForm_DescargadorMapasInternet() override;
    void DeclareControls() override;

    bool Ejecuta(TMapasInternet kind, const TRectCoord& area, TStringNomFitx& result);
    static std::unique_ptr<TDescargadorMapas> Decide_Descargador(TMapasInternet kind, const TRectCoord& area);

    TLabel *LabelDescripcion = nullptr, *LabelInternet2 = nullptr, *lblStatus = nullptr;
    TProgressBar* ProgressBar1 = nullptr;
    TButton* BotonDescargar = nullptr;
    TTimer* TimerProceso = nullptr;

private:
    void Activa();
    void StopWorker();
    void OnCloseBajarMapa();
    void BotonDescargarClick(TvclObject*);
    void TimerProcesoTimer(TvclObject*);
    void LabelInternet2Click(TvclObject*);

    // Declared before worker_ so that it is destroyed after it, as the worker points into it.
    std::unique_ptr<TDescargadorMapas> downloader_;
    std::unique_ptr<TTareaProcesosLentos> worker_;
};
