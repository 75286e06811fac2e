#pragma once
#include "view/options/TCampoConfigBase.h"

class TItemXML;

// How the row of a setting behaves, and its magnitude unless the definitions give one.
enum EClaseOpcion : int {
    CO_Contador = 1,
    CO_Numero = 2,  // with a fraction, and without a unit of its own
    CO_Texto = 3,
    CO_Lista = 4,  // of numbers
    CO_Texto_2 = 5,
    CO_Booleano = 6,
    CO_Unidad = 7,  // chooses the user's unit of a magnitude, not a setting
    CO_Carpeta = 8,
    CO_Fichero = 9,
    CO_Porcentaje = 10,
    CO_Color = 11,
    CO_Hipsometrico = 13,
};

// The row of one setting, named by its section and key. What is shown and typed is in the user's units, what
// is stored in the international ones.
class TCampoConfigAdv : public TCampoConfigBase {
public:
    // comanda: "number,parameter" of a command that goes with the row, or "".
    TCampoConfigAdv(const DString& nombre, int clase, const DString& sec, const DString& clave,
                    const DString& c3, TEnumTipoMagnitudes magnitud, const DString& comanda,
                    TVisor_VarnoGPS_Comun* visor, int mostrar);

    void Anyade_Value(const TItemXML& item);  // a value with a text of its own

    bool Retorna_Val_Campo_Global0(TValCampo& val, bool con_unidad) override;
    bool Modifica_Campo_Global(TValCampo& val, DString& error) override;
    bool Get_Lista_Campo(VectorP<TValCampo>& lista) override;
    void SetByDefault() override;
    bool PintaPropiedad(IDC& idc, const TRectIG& r, TColorIG& fondo, TColorIG& tinta) override;
    bool SetSearchFilter(const DString& filtro) override;

    TEnumTipoMagnitudes Magnitud() const { return magnitud_; }

    double least = 0, most = 1e9;  // of a number that is typed

private:
    bool Cambia_Unidad(const TValCampo& val);
    bool Es_Numero() const;

    const int clase_;
    const DString sec_, clave_;
    TEnumTipoMagnitudes magnitud_;
    VectorP<TValCampo> valores_{10, 10};
};
