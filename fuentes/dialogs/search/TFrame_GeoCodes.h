#pragma once
#include "vcl/forms/Forms.h"

class TButton;
class TComboBox;
class TDatos_VarnoGPS;
class TEdit;
class TGeoCode;
class TLabel;
class TListBox;

// Finds an address in the indexes of the vector maps while it is being typed.
class TFrame_GeoCodes : public TFrame {
public:
    // As a dialog. True: the user has chosen one, which `address` has become. Without a document none is
    // found.
    static bool Ejecuta(TDatos_VarnoGPS* document, TGeoCode& address);

    TFrame_GeoCodes(TControl* parent, TDatos_VarnoGPS* document);
    ~TFrame_GeoCodes() override;
    void DeclareControls() override;

    TEdit *EditCity = nullptr, *EditPostCode = nullptr, *EditStreetName = nullptr, *EditNumber = nullptr;
    TListBox* ListViewResults = nullptr;

private:
    void BotCalculaSitiosClick(TvclObject*);
    void BotOkClick(TvclObject*);
    void EditKeyDown(TvclObject*, unsigned short& key, TShiftState);
    void Muestra_Resultados();

    TComboBox* ComboBoxPais = nullptr;
    TLabel* LabelKeyboardPDA = nullptr;
    TButton* BotOk = nullptr;
    TDatos_VarnoGPS* document_;
    VectorP<TGeoCode> results_;
    TForm* host_ = nullptr;
};
