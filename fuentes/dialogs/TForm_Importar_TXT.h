#pragma once
#include <string>
#include <vector>
#include "elements/fields/TCampos.h"
#include "geo/plane/TRectIGd.h"
#include "vcl/forms/Forms.h"

class TCheckBox;
class TComboBox;
class TPanel;
class TSchemaImportDataGPS;
class TStringGrid;
class TStringNomFitx;
struct TRectCoord;

// Asks how a table in a text file is to be read, over a preview of its first lines with a choice above each
// column.
class TForm_Importar_TXT : public TForm {
public:
    explicit TForm_Importar_TXT(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    // Fills the schema's separators and fields, out of those offered. Without separators of its own it
    // proposes what the file seems to use, and without fields those that its first line names. A column of
    // UTM zones makes degrees UTM.
    bool Ejecuta(const char* title, const TStringNomFitx& file, const TCampos& offered,
                 TSchemaImportDataGPS& schema);

    TRectIGd Edges(char decimal = 0) const;  // of the places in the preview; `decimal`: TextTable::Coordinate

    const std::vector<TComboBox*>& Choosers() const { return choosers_; }

    TStringGrid* StringGridFitx = nullptr;
    TCheckBox *CheckBoxComa = nullptr, *CheckBoxPuntoyComa = nullptr, *CheckBoxTAB = nullptr,
              *CheckBoxEspacio = nullptr, *CheckBoxSeparadorTramos = nullptr;
    TPanel *PanelCombos = nullptr, *PanelProto = nullptr;

private:
    void CheckBoxClick(TvclObject*);
    void BotOkClick(TvclObject*);
    void BotSaveClick(TvclObject*);
    void ButtonLoadClick(TvclObject*);

    void ReadPreview(const TStringNomFitx& file);
    wxString NameOf(const TDatosCampo& field) const;
    void FindNamedColumns();
    void Marca_Separadores();
    void Actu_Separadores();
    void Actu_Tabla();
    void MakeChoosers(int count);
    void WidenColumn(int column);
    void PosicionaCombos();
    void TakeChoices();
    bool Lee();

    TCampos offered_;
    TSchemaImportDataGPS* schema_ = nullptr;
    std::vector<std::string> lines_;
    std::vector<TComboBox*> choosers_;  // of the panel, one a column
};

// Asks that, then for the projection and datum, proposing some that can hold such numbers. `seen` is what the
// user looks at. False: given up.
bool AskForTable(const char* title, const TStringNomFitx& file, const TCampos& offered,
                 const TRectCoord& seen, TSchemaImportDataGPS& schema);
