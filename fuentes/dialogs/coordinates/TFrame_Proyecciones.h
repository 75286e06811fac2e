#pragma once
#include <functional>
#include <optional>
#include <vector>

#include "dialogs/FormFields.h"
#include "geo/positions/TRectCoord.h"
#include "geo/projections/TProyeccionVirtual.h"
#include "vcl/forms/Forms.h"

class TButton;
class TComboBox;
class TFrame_Coordenada_Angular;
class TPanel;
class TProyeccion;

// The datum that goes with a projection, whatever the last file had; empty: one must be chosen.
std::optional<int> OwnDatum(const TProyeccion& projection);

// The choice of a projection and a datum, with a field for each parameter of the projection.
//
// It changes the projection that it was given as soon as the user chooses another: a dialog gives it a copy.
// Parameters change with Lee, and only when all can be read; those that weren't touched stay exact.
class TFrame_Proyecciones : public TFrame {
public:
    explicit TFrame_Proyecciones(TControl* parent) : TFrame(parent) { Create_wx(parent); }
    void DeclareControls() override;

    // An empty projection becomes the one chosen last; a negative datum is the projection's own, else that of
    // the settings. `withUnits` offers units and offsets, and not the automatic projection.
    void Init(TProyeccion& projection, int datum, bool withUnits);
    bool Lee(int& datum, bool messages = true);  // also remembers the projection for the next time
    bool Lee_Parametros(DString& error, bool messages = true);  // no error text: the field has told it
    bool Lee_Combo();
    void Actu_Parametros();
    void Borra_Paramentros();
    void Actu_BotonUnits();
    void Set_Datum_Preferido();
    void Set_Vertical(bool vertical);  // the parameters below the choices, or beside them

    bool keepsUnits = true;          // false: the file that is written has always the projection's own
    bool withAltitudes = false;      // the file has some, whose unit and shift are asked with the others
    TRectCoord place;                // whose UTM zone is proposed to who chooses UTM
    std::function<void()> onChange;  // the user has chosen another projection or datum

    TComboBox *ComboBoxProyecciones = nullptr, *ComboBoxDatums = nullptr;
    TPanel* PanelOpcionesProys = nullptr;
    TButton* BotUnidades = nullptr;

private:
    struct Editor {  // one of the three, as the parameter's kind wants it; they belong to the panel
        TFrame_Coordenada_Angular* angle = nullptr;
        TComboBox* hemisphere = nullptr;
        forms::NumberField number;
    };

    void ComboBoxProyeccionesChange(TvclObject*);
    void ComboBoxDatumsChange(TvclObject*);
    void BotUnidadesClick(TvclObject*);
    void FillProjections(bool withUnits);
    Editor MakeEditor(const TParamProy& parameter, int index);
    bool ReadEditor(int index, double& value, DString& error, bool messages);

    TProyeccion* projection_ = nullptr;
    bool ofImport_ = false;           // with units
    int datum_ = 0;                   // counts while the line between the datums is chosen
    int chosenDatum_ = 0;             // a projection's own counts only as long as that is chosen
    std::vector<EProyeccion> codes_;  // of the choice
    TParamsProy parameters_;
    std::vector<Editor> editors_;
};
