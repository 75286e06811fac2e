#pragma once
#include <vector>

#include "elements/TElementoGPS_Singleton.h"
#include "elements/lifetime/RefElemento.h"
#include "geocoding/TGeoCode.h"

class TDatos_VarnoGPS;
class TFriend;

// The appointment that the user is composing: whom he invites, where and when. The property sheet fills it
// in; place and comment stay for the next one. Main thread only.
class TManagerCita : public TElementoGPS_Singleton {
public:
    static TManagerCita& GetGlobalManagerCita();

    TGeoCode place;
    TTempsUTC time;
    DString comment;

    void Reset(TDatos_VarnoGPS& document, TFriend* invited);  // in two hours
    std::vector<TFriend*> Invited() const;                    // those that are still friends
    // Appends what `receiver` gets: one message goes to each who is invited. False: nobody is, or the place
    // has no position.
    bool CodificaTx(DString& text, const TFriend& receiver) const;
    // Such a text as people read it: when, where and the comment. Empty: it is none.
    static DString Readable(const DString& text);

    void Obten_Campos_Props(TCampos& fields) override;
    bool Campo_Global_Editable(TEnumCampo) const override { return true; }
    int PuedeEmpilarPropUndo(TEnumCampo) override { return 3; }
    bool Valida(DString& error) override;  // it has a place
    bool PropiedadDeleteable(TEnumCampo field) override;
    bool Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& choices) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;

private:
    static TEnumCampo GetCampoFriendN(int n);
    // of a field that names somebody invited, or the one behind; -1: another
    int SlotOf(TEnumCampo field) const;

    TDatos_VarnoGPS* document_ = nullptr;
    std::vector<RefElemento> invited_;
};
