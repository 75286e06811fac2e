#pragma once
#include "elements/TElementoGPS.h"

// The link to a social network. No network is behind it: every request fails, most with a text.
class TFacebookClient {
public:
    bool Login(bool signIn, DString& error);
    bool IsConnected() const { return false; }
    bool HasConnectBefore() const;
    bool PickFriends() { return false; }
    bool GetMyUserName(DString&) { return false; }
    bool SendInvitation(DString& error);
    bool SendToMyWall(const char* text, DString& error);
    bool GetNearPlaces(DString& error);
};

// The account as a page of properties. The view owns it, and it is in no tree.
class TFacebookElem : public TElementoGPS, public TFacebookClient {
public:
    explicit TFacebookElem(TElementoGPS& parent) : TElementoGPS(OBJ_Other, &parent) {}

    DString message;  // the page's first row, unless empty
    DString userName;
    TDibIG* picture = nullptr;  // not owned

    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
};
