#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "base/TStringNomFitx.h"
#include "base/Vectors.h"
#include "base/threads/TCriticalSectionZKV.h"
#include "geo/colours/TColorIG.h"

class IDC;
class TDibIG;
struct TRectIG;
enum TEnumCampo : int;

// One colour of a scale.
struct TColorDeg {
    TColorIG color;
    double valor_abs = 0;   // its value when `absoluto`
    double valor_rel = 0;   // else this one, which SetExtremos chooses
    bool absoluto = false;  // it stays there whatever the extremes

    double Value() const { return absoluto ? valor_abs : valor_rel; }
    bool operator<(const TColorDeg& b) const { return Value() < b.Value(); }
};

// A colour scale: turns a number into a colour, for tracks, elevation models and graphs.
//
// Between two colours it is mixed in proportion; beyond the ends, the colour of the end stays. Colours
// without a fixed value are spread evenly once the extremes of the data are known.
//
// Any thread may ask and change it. Loops over pixels take ColourRow, or InitFast and then ColorParamFi,
// which doesn't lock: the scale mustn't change meanwhile.
class TColorVariableParams {
public:
    VectorPO<TColorDeg> degradado{10, 10, true};  // after a change: VaciaFast
    double maximo = 0, minimo = 0;
    TCriticalSectionZKV crit;

    TColorVariableParams();
    virtual ~TColorVariableParams() = default;
    virtual void SetDefault() {}
    virtual bool Guarda(DString&) { return false; }

    // Gradients. The extremes are to be set afterwards.
    void SetDegradadoNormal() { SetDegradadoNormalInv(); }
    void SetDegradadoNormalInv();                // from blue to red
    void SetDegradadoMarMontanya(bool heights);  // heights: sea, land, snow; false: the normal one
    void SetDegreadadoVario();
    void SetDegradadoDifSpeedToFly();
    void SetExtremos(double a, double b);

    TColorIG ColorParam(double value, const TColorIG& = {}) const;
    void ColourRow(std::span<const double> values, TColorIG* colours) const;  // locks once

    void InitFast();
    void VaciaFast() { quick_.clear(); }
    TColorIG ColorParamFi(int value, const TColorIG& = {}) const;
    void ColourRow(std::span<const int16_t> values, TColorIG* colours) const;  // after InitFast

    // The legend beside the map. style 1: at the left, with the field's name; 2: narrow margins.
    int ParamAPixY(const TRectIG& r, double value, int style) const;
    void GetStringYLegend(TEnumCampo field, double value, double step, DString& text) const;
    int GetWidthEscala(IDC& idc, TEnumCampo field) const;
    void Pinta_Escala_Colores(IDC& idc, const TRectIG& r, TEnumCampo field, int style, TDibIG* dib) const;

    // Little-endian: int32 1, minimo, maximo, int32 count; per colour uint32, uint8 absoluto, valor_abs,
    // valor_rel. A file of another version leaves the scale empty.
    bool GuardaBin(const TStringNomFitx& name, DString& error) const;
    bool LeeBin(const TStringNomFitx& name, DString& error);

private:
    struct QuickColour {
        int valor;
        uint32_t factor;  // up to the next one: 2^24 divided by the distance
        uint32_t red, green, blue;
    };
    struct InitialColour {
        double valor;
        bool absoluto;
        TColorIG color;
    };
    void Set(std::span<const InitialColour> colours);
    TColorIG Color(double value) const;
    size_t Stretch(int value, size_t from) const;
    TColorIG StretchColour(int value, size_t stretch) const;
    double LegendStep(TEnumCampo field, int height) const;

    std::vector<QuickColour> quick_;
};
