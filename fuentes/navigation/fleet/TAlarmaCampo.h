#pragma once
#include <optional>

#include "elements/TElementoGPS.h"

constexpr const char* kNoValue = "--";  // the text of a field that can't be computed

// Watches one data field: when its value leaves the limits it may sound, show a notice and run a command.
//
// Limits are in the international unit of the field. It is kept under the field's number in a section of the
// settings; a change of its properties is stored by Guarda.
class TAlarmaCampo : public TElementoGPS {
public:
    static constexpr const char* kSection = "Alarms";
    static constexpr int kNoCommand = -1;

    explicit TAlarmaCampo(const char* section, TElementoGPS* parent = nullptr);

    TEnumCampo field{-1};  // none
    double maximum = 0, minimum = 0;
    bool maximumOn = false, minimumOn = false;
    bool onIncrease = false;  // it goes off whenever the value has grown

    int command = kNoCommand;
    bool soundOn = false, extraNotice = false, popupOn = true;
    TStringNomFitx sound;
    int repeatSeconds = 0;  // 0: once each time that the value goes beyond

    void Reset();      // it watches nothing
    void Rearm();      // forgets that it was told
    void ValueGone();  // what comes after a pause is told anew
    void LeeConfig(TEnumCampo field);
    void Guarda();

    bool HasLimit() const { return maximumOn || minimumOn; }
    bool IsDepth() const;        // its minimum is the boat's draught
    int Verifica(double value);  // 1: above the maximum, or grown; -1: below the minimum
    bool IsDue();                // it has fired: whether that is to be told now
    bool WasToldWithin(double seconds) const;
    void Corrige_Extremos(double& low, double& high) const;  // narrows the range to its limits

    void Nom__Elemento(DString& text) override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo property, TValCampo& value, TParamsRetValCampo& p) override;
    bool Modifica_Campo_Global2(TEnumCampo property, TValCampo& value, DString& error) override;
    bool Retorna_Descripcion_Listas(DString& text) override;
    bool Pinta_Descripcion_Listas(IDC& dc, const TRectIG& r) override;
    void Obten_Campos_Props(TCampos& properties) override;
    bool Campo_Global_Editable(TEnumCampo property) const override;
    bool Campo_Global_Visible(TEnumCampo property) const override;
    TEnumTipoMagnitudes Magnitud_Campo(TEnumCampo property) const override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) override;

private:
    const DString section_;
    std::optional<double> lastValue_;  // none was seen yet
    bool rearmed_ = true;
    double lastTold_ = -1;  // tick count
};

// The alarms of a document.
class TListaAlarmas : public TElementoGPS {
public:
    explicit TListaAlarmas(TElementoGPS* parent) : TElementoGPS(OBJ_Fleet, parent) {}
    ~TListaAlarmas() override { Vacia(); }

    VectorP<TAlarmaCampo> alarms;

    void Vacia() override;
    bool TieneHijos() const override { return alarms.Numero() > 0; }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
};
