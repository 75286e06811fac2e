#pragma once
#include <array>
#include <functional>
#include <optional>

#include "geo/projections/EProyeccion.h"
#include "vcl/forms/Forms.h"

class TComboBox;
class TEdit;
class TLabel;
struct TPuntoGrados;

// How the user writes angles: the setting Modo_Grados_Min_Seg.
enum ETipoVisualizacionGrados { DEG_Decimal = 0, DEG_Minutes = 1, DEG_Seconds = 2, DEG_Grads = 3 };

// The fields for one coordinate: a latitude or longitude in the user's way of writing degrees (PROY_LatLon),
// or y or x in metres (any other system; a negative one stands for the user's).
//
// A value whose fields weren't touched reads back exactly as it was given, not as it is shown.
class TFrame_Coordenada_Angular : public TFrame {
public:
    enum Error { MissingX = 0, MissingY = 1, BadZone = 2, BadValue = 3, NoHemisphere = 4 };

    explicit TFrame_Coordenada_Angular(TControl* parent);
    void DeclareControls() override;

    void Activa(bool latitude, double value, bool filled, EProyeccion system, const char* caption = nullptr);

    void ActivaTexto(const DString& position, const char* caption);  // of a system that writes it as one text

    // False leaves the result alone; with `messages` the user is told why, and led to the field.
    bool Lee(DString& text, bool messages);
    bool Lee(double& value, bool messages);
    bool Touched() const;  // since Activa

    void SetHemisphere(char letter);  // one of N, S, E, W that fits the axis; others change nothing
    // The value is a computed one, which gives way to what the user types: the first figure in the degrees or
    // minutes empties the fields after them. Activa leaves that as it is.
    void SetProposed(bool proposed) { proposed_ = proposed; }
    void SetFocusEd();
    static void MsgError(int kind, const char* detail = nullptr);

    std::function<void(TFrame_Coordenada_Angular&)> onChange;  // by the user
    // A whole position was pasted. Without it the frame takes its own half.
    std::function<void(const TPuntoGrados&)> onPosition;

    TLabel *St = nullptr, *LabelMetros = nullptr, *LabelMin = nullptr, *LabelSeg = nullptr;
    TEdit *EditGr2 = nullptr, *EditMin = nullptr, *EditSeg = nullptr;
    TComboBox* ComboBoxSigno = nullptr;

private:
    struct Fields {
        std::array<DString, 3> texts;
        int hemisphere = -1;
        bool operator==(const Fields&) const = default;
    };

    void EditGr2Change(TvclObject*);
    void EditMinChange(TvclObject*);
    void EditSegChange(TvclObject*);
    void EditGr2ContextPopup(TvclObject* sender, const TPointIG&, bool&);
    void MenuCopyClick(TvclObject*);
    void MenuPasteClick(TvclObject*);

    void Pon_Casillas_Grados_UTM(bool latitude, EProyeccion system);
    void Pon_Casillas_Grados();
    void SelectByFirstClick(TEdit& edit);
    void ShowValue(double value);
    bool ReadDegrees(double& value, bool messages);
    bool PastePosition();
    void ClearFinerFields(const TEdit& typed);
    bool Geographic() const { return system_ == PROY_LatLon; }
    Fields Typed() const;
    void Changed();

    EProyeccion system_ = PROY_LatLon;
    ETipoVisualizacionGrados format_ = DEG_Seconds;  // as the fields were laid out
    bool latitude_ = false;
    std::optional<double> exact_;
    Fields shown_;
    bool proposed_ = false;
    TEdit* menuEdit_ = nullptr;  // where the menu was opened
    TEdit* clicked_ = nullptr;   // since it has the focus
};
