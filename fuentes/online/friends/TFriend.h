#pragma once
#include <memory>

#include "drawing/bitmaps/TDibIGyMask.h"
#include "elements/TElementoGPS.h"
#include "online/friends/FriendsData.h"

class TDatosMovilMovingMapFriend;
class TDibIGformat;
class TFrMessage;
class TFriendChat;
class TFriends;
class TManagerFilesFriend;

// One person of the friends service. Main thread only.
class TFriend : public TElementoGPS {
public:
    enum Kind : int { KIND_Friend = 0, KIND_Myself = 1, KIND_Loading = 4 };
    TFriend(TFriends* root, int id, Kind kind = KIND_Friend);
    ~TFriend() override;

    int id;
    const Kind kind;
    DString telephone, description, socialName;  // his name is `nombre`
    DString icon;                                // a picture's name or its address
    EFriendMode myMode = SHARE_Refused;          // whether he sees the user
    EFriendMode hisMode = SHARE_Refused;         // whether the user sees him
    double myModeEnd = 0;
    int notices = kAllNotices;  // bits of GetMaskNotifyCampo
    int unread = 0, sharedFiles = 0;
    bool missing = false;  // the last list no longer names him
    double positionTime = 0, connectionTime = 0;
    TPuntoCoord position;
    int serverDistance = -1;
    DString unsentText;                 // of his chat
    bool messagesAsked = false;         // the first ones of his talk
    std::unique_ptr<TFriendChat> chat;  // may be null; see GetChat

    TFriends* GetFriends() const;
    DString GetName();        // as the user sees it: without a name, the telephone
    double LastTime() const;  // when he was last heard of
    bool EstaConectado() const;
    bool ZoomToEnabled() const;
    float GetDistance();  // metres from the user or the view's centre; -1: unknown
    float GetValorSortDefault() const;
    TDatosMovilMovingMapFriend* Mobile() const;  // on the moving map; null: he isn't there
    bool AppendTrackLog(const DString& log);
    virtual bool isLoading() const { return false; }
    virtual bool isError() const { return false; }

    // ---- The service ----
    bool CommitToServer(DString& error);
    // The talk with him; its first messages are asked for. Null: that has failed.
    TFriendChat* GetChat(DString& error);
    TFrMessage* wSendMessage(const DString& text, ETypeMsgFr type, const TStringNomFitx& file,
                             DString& error);
    void ResetPendingMessages();  // all that is shown of his talk has been read

    // ---- Pictures ----
    TDibIG* GetDibCara(bool onMap);                     // his face, else a plain one; null: there is none
    DString FaceOnMap(TDibIGyMask* copy);               // its name, which changes with it; "": there is none
    void ResetDib();                                    // his picture has changed
    void TakeFace(std::shared_ptr<TDibIGformat> face);  // that was downloaded; null: it is unreadable

    static int GetMaskNotifyCampo(TEnumCampo field);  // 0: none
    static void Anyade_Campos_Notifs(TCampos& fields);
    static void Anyade_Submenu_OrderBy(TVectorComandas& menu);

    void Vacia() override;
    void Nom__Elemento(DString& name) override;
    void TeModifique(TeModifiqueParam* p = nullptr) override;
    bool Retorna_Descripcion_Listas(DString& text) override;
    bool TieneHijos() const override;
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    bool Visible_Modificable() override { return true; }
    double GetHeightOnTreeView() override { return 2.6; }  // two lines of large letters
    TPuntoCoord* CoordPtr(int) override { return &position; }
    bool GetElemTime(TTempsUTC& t) override;
    bool GetCoordsView(int mode, TPuntoCoord& p, float& course, bool& stopped, float& speed,
                       EPreferedPosView& place, int ms, float& zoom) override;
    bool Aceptas_Drag(TElementoGPS& e, bool copy) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;
    bool Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& choices) override;
    int GetComandaCampo(TEnumCampo field, DString& parameter) override;

protected:
    std::unique_ptr<TManagerFilesFriend> files_;  // what he shares

private:
    enum FaceState { FACE_NotTried, FACE_Downloading, FACE_Ready, FACE_Unreadable };
    void RevisaUpdateDibCara();
    void DownloadFace();
    DString CalculaStatDibArbol() const;
    void PaintTreeIcon(TFriends& friends);

    TDibIG* face_ = nullptr;  // the symbol cache's, or the downloaded one
    std::shared_ptr<TDibIGformat> download_;
    FaceState faceState_ = FACE_NotTried;
    int faceVersion_ = 0;
    std::unique_ptr<TDibIGyMask> treeIcon_;
    DString treeIconKey_;  // the state that it shows
};

// The user himself, among his friends. What he is lies in TFriends.
class TFriendMyself : public TFriend {
public:
    explicit TFriendMyself(TFriends* root) : TFriend(root, 0, KIND_Myself) {}

    void DidStopShareFile(const TStringNomFitx& file);

    void Nom__Elemento(DString& name) override;
    bool Retorna_Descripcion_Listas(DString& text) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;
    bool Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& choices) override;
};

// Stands for the friends while the service is being asked for them.
class TFriendLoading : public TFriend {
public:
    explicit TFriendLoading(TFriends* root);

    DString errorText;  // why they can't be had; empty while there is hope

    bool isLoading() const override { return !isError(); }
    bool isError() const override { return errorText.strlen() > 0; }
    bool Retorna_Descripcion_Listas(DString& text) override;
    int SetMenuPopup(TVectorComandas&, EFlagsContextMenuElemGPS, int) override { return 0; }
};
