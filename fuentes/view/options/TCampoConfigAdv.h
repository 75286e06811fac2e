#pragma once
#include "view/options/TCampoConfigBase.h"

class TItemXML;

// How the row of a setting behaves, and its magnitude unless the definitions give one.
enum EClaseOpcion : int {
    CO_Counter = 1,
    CO_Number = 2,  // with a fraction, and without a unit of its own
    CO_Text = 3,
    CO_List = 4,  // of numbers
    CO_Text2 = 5,
    CO_Boolean = 6,
    CO_Unit = 7,  // chooses the user's unit of a magnitude, not a setting
    CO_Folder = 8,
    CO_File = 9,
    CO_Percentage = 10,
    CO_Color = 11,
    CO_ColourScale = 13,
};

// The row of one setting, named by its section and key. What is shown and typed is in the user's units, what
// is stored in the international ones.
class TCampoConfigAdv : public TCampoConfigBase {
public:
    // comanda: "number,parameter" of a command that goes with the row, or "".
    TCampoConfigAdv(const DString& name, int kind, const DString& sec, const DString& key, const DString& c3,
                    TEnumTipoMagnitudes quantity, const DString& command, TVisor_VarnoGPS_Comun* view,
                    int show);

    void Anyade_Value(const TItemXML& item);  // a value with a text of its own

    bool Retorna_Val_Campo_Global0(TValCampo& val, bool withUnit) override;
    bool Modifica_Campo_Global(TValCampo& val, DString& error) override;
    bool Get_Lista_Campo(VectorP<TValCampo>& values) override;
    void SetByDefault() override;
    bool PintaPropiedad(IDC& idc, const TRectIG& r, TColorIG& background, TColorIG& ink) override;
    bool SetSearchFilter(const DString& filter) override;

    TEnumTipoMagnitudes GetMagnitude() const { return magnitude_; }

    double least = 0, most = 1e9;  // of a number that is typed

private:
    bool ChangeUnit(const TValCampo& val);
    bool IsNumber() const;

    const int class_;
    const DString sec_, key_;
    TEnumTipoMagnitudes magnitude_;
    VectorP<TValCampo> values_{10, 10};
};
