#pragma once
#include <atomic>
#include <condition_variable>

#include "routing/network/TRedMapa.h"
#include "routing/network/TTablaTMCGlobal.h"

class TRedesMapa;

// How other threads reach a map's networks, which may go at any time: between Enter and Leave they stay, and
// who is inside leaves soon once Closing is true.
class NetworkGate {
public:
    explicit NetworkGate(TRedesMapa& networks) : networks_(networks) {}

    TRedesMapa* Enter();  // null: they are gone
    void Leave();
    bool Closing() const { return closing_; }
    void Close();  // waits until all have left

private:
    TRedesMapa& networks_;
    std::mutex lock_;
    std::condition_variable left_;
    int inside_ = 0;
    std::atomic<bool> closing_ = false;
};

// The road networks of one map: a detailed and a fast one, either of which may be empty.
class TRedesMapa : public TElementoGPS {
public:
    // `make` is called for both networks, with the arguments of their constructor.
    using Maker = std::function<std::unique_ptr<TRedMapa>(bool detailed, TTablaTMCGlobal*, TElementoGPS*)>;
    explicit TRedesMapa(TElementoGPS* parent = nullptr, const Maker& make = {});
    ~TRedesMapa() override;

    TRedMapa& GetRed(bool fast) const { return fast ? *fast_ : *detailed_; }
    TRedMapa& GetRedFastTrack() const { return *detailed_; }
    bool EsOk() const { return detailed_->EsOk(); }
    void Set_idInternacional(int id, int series);
    long long Memoria_Estimada() const;

    std::shared_ptr<NetworkGate> Gate() const { return gate_; }
    void Withdraw();  // before they change: requests that use them fail, and have ended when it returns
    void Vacia() override;
    void Cambia_Datums_Todo(int from, int to) override;

    // As those of TRedMapa; false without a text: cancelled.
    bool Lee_Fitx(TFicheroThreaded& file, bool lazy, int datum, TMonitorProc* monitor, DString& error);
    bool Guarda_Fitx(TFicheroZKV& file, TMapStats* stats, TMonitorProc* monitor, DString& error,
                     int compression = TRedMapa::kBitPacked);

    void Pinta(IDCcoord& idc);  // those that are visible
    TElementoGPS* Selecciona_Elemento_Red(const TPuntoCoord& point);
    bool PickIfShown(const TPuntoCoord& point, VectorP<TElementoGPS>& found);  // appends that element
    void Nom__Elemento(DString& text) override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override { return detailed_->GetIcon(index, file); }
    bool TieneHijos() const override { return true; }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) override;
    bool Busca_Elemento_GPS(const TElementoGPS& element) const override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& params) override;

private:
    TTablaTMCGlobal tmc_;
    std::unique_ptr<TRedMapa> detailed_, fast_;
    std::shared_ptr<NetworkGate> gate_;
};
