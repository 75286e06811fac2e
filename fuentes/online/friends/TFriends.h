#pragma once
#include <array>
#include <unordered_map>

#include "online/friends/TFriend.h"

class TControlFlota;
class TDatos_VarnoGPS;
class TMonitorProc;

// The friends service in the data tree: the user, his friends, and all messages.
//
// The document has one, which shows nothing until the service is on. Its lists follow the service's replies;
// an operation that the service refuses changes nothing here, and fills `error`. Main thread only, but for
// SetLoginMonitor.
//
// What leaves the lists is deleted later, as the views may still show it.
class TFriends : public TElementoGPS {
public:
    TFriends(TElementoGPS* parent, TDatos_VarnoGPS* document);
    ~TFriends() override;

    static TFriends& Of(TDatos_VarnoGPS& document);
    static TFriends* Current();  // null: there is no document
    TControlFlota* Fleet() const;

    OwnData own;
    TFriendMyself myself;
    static constexpr int kSmallestIcon = 8, kLargestIcon = 256;
    int iconSize = 32;  // of the faces on the map, in pixels

    // Each counts the changes of its kind.
    int friendsVersion = 1, positionsVersion = 1, messagesVersion = 1;

    // What is to be announced, each thing once. Null: nothing is.
    TFrMessage* TakeNewMessage();     // the last of those that came; the others are forgotten too
    TFrMessage* TakeReadMessage();    // ... of the user's own that were read
    TFrMessage* TakeFailedMessage();  // one that nobody waited for
    TFriend* TakeReturnedFriend();    // who was silent for long

    // ---- Connecting ----
    bool IsShown() const { return loaded_ || loading_; }
    bool IsLoaded() const { return loaded_; }
    void Set_vFriend_MessageLoadingFriends();
    static void SetLoginMonitor(TMonitorProc* monitor);  // of the login that runs; any thread
    static DString LoginProgress();
    void Finish_Loading();
    // The service has refused the login. The answer tells the window to begin anew: "FriendsRetry" and the
    // number; empty: there is no use.
    DString ErrorGrave(const DString& error, int number);
    static DString RetryText(int number);
    void Desconectado();

    // ---- Friends ----
    VectorP<TFriend>& Friends() { return friends_; }  // to look at
    TFriend* BuscaFriendMID(int id);                  // the user himself, too; null: unknown
    TFriend& GetVFriendAll() { return all_; }
    int GetNumeroConnected() const;
    void SortBy_Config();
    void Purge();  // those that the last list no longer named

    bool CommitToServer(DString& error);  // how the user shares with each
    bool CreateNewFriends(VectorS<TNewFriend>& wanted, DString& error);
    bool Remove(TFriend& person, DString& error);  // deletes him, too
    // By mail, which opens in the user's program; else `text` is for the user to pass on.
    bool SendInvitation(const DString& address, DString& error, DString& text);
    bool Unregister(int mode, DString& error);  // 0: only here
    bool SetMyFaceBookUserName(const DString& name, DString& error);
    bool SetInternationalTelCode(const DString& code, DString& error);

    // ---- Files ----
    bool ShareFile(const TStringNomFitx& file, DString& error);
    bool StopShareFile(const TStringNomFitx& file, DString& error);

    // ---- Messages, in the order of time ----
    const std::vector<std::unique_ptr<TFrMessage>>& Messages() const { return messages_; }
    TFrMessage* BuscaMensajeID(int serverId);
    int GetNumeroMensajesTotal() const;  // those to the user that he hasn't read
    void UpdateIconBadget();
    TFrMessage& CreaMensajeEnviandoID0(int localId, const DString& text, ETypeMsgFr type, int receiver);
    bool LeeMensajes(int friendId, int count, DString& error, bool now);
    bool DeleteMessages(TFriend& person, DString& error);
    void SyncMsgChat(TFriend& person);
    void ActuChats(int friendId);  // 0: all that are open
    void ResetPendingMessages();

    // ---- What the service has told ----
    void Merge(FriendsNews news, bool continuing);
    // serverId 0: it wasn't. `awaited`: its sender learns that at once.
    void MessageSent(int localId, int serverId, const DString& error, bool awaited);
    void MessagesFailed(int friendId, const DString& error);  // the first ones of his talk
    void StatusConfirmed(const std::vector<int>& messages, int status, bool ok);

    // The layers that a friend's picture in the data tree is put together from.
    enum StatusCell : int {
        CELL_NoFace,
        CELL_SeesMe,
        CELL_IsSeen,
        CELL_Connected,
        CELL_Asks,
        CELL_Loading,
        CELL_Error,
        CELL_Count,
    };
    TDibIGyMask* GetDibStatus(StatusCell cell);  // square; null: they are missing
    TDibIGyMask* GetDibStatus0() { return GetDibStatus(CELL_NoFace); }

    void Vacia() override;
    bool TieneHijos() const override { return true; }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    bool Visible_Modificable() override { return true; }
    void Pinta_Elemento(IDCcoord&, TParamsSubTDib*, TTElementoGPS_Sels*) override {}
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) override;
    bool SetMenuRaro(TVectorComandas& menu, const DString& title, const DString& options,
                     bool submenu) const override;
    void SortBy(TEnumCampo field, int direction, const TPuntoCoord* centre) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;
    bool Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& choices) override;

private:
    void MergeFriends(std::vector<FriendRecord> list, bool continuing);
    bool Take(TFriend& person, const FriendRecord& record, bool continuing);
    void MergeMessages(std::vector<MessageRecord> list);
    void UpdateWithServer();
    bool CommitOwn(OwnData changed, DString& error);
    void Retire(std::unique_ptr<TElementoGPS> e);

    TDatos_VarnoGPS* const document_;
    VectorP<TFriend> friends_{10, 10};
    std::unordered_map<int, TFriend*> friendById_;
    std::vector<std::unique_ptr<TFrMessage>> messages_;
    std::unordered_map<int, TFrMessage*> messageById_, messageByLocalId_;
    int newMessage_ = 0, readMessage_ = 0, returned_ = 0;  // the numbers of what is to be announced
    std::vector<int> failedMessages_;                      // those that waited together fail together
    TFriend all_;
    std::unique_ptr<TFriendLoading> loading_;
    bool loaded_ = false;
    std::array<std::unique_ptr<TDibIGyMask>, CELL_Count> statusCells_;
};

// What kind of login text that is.
enum LoginKind : int {
    LOGIN_Wrong = 0,
    LOGIN_Telephone = 1,
    LOGIN_Email = 2,
    LOGIN_Other = 3,
    LOGIN_Social = 4
};
LoginKind cPos_ValidateSMSemail(const DString& text, DString& error);
