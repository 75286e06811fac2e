#pragma once
#include <optional>
#include <vector>

#include "base/TStringNomFitx.h"
#include "base/TTemps.h"
#include "geo/positions/TPuntoCoord.h"

// What the friends service and this program tell each other, as plain values that may travel between threads.
//
// People and messages are known by the numbers that the service gave them. Times are UTC, in seconds since
// 1970 where they are a double; 0 is unknown.

inline constexpr int kAllFriends = -12;     // as the receiver of a message: everybody
inline constexpr int kAllNotices = 0xffff;  // every bit of a notification mask

// Why the service refused a login or registration.
enum EcPosErrors : int {
    FRIENDS_Ok = 0,
    FRIENDS_SessionExpired = 1,
    FRIENDS_UserUnknown = 2,
    FRIENDS_OtherDevice = 3,  // the registration belongs to another machine
    FRIENDS_CodeNeeded = 5,
    FRIENDS_NotConfigured = 6,
};

// How one person's position is shared with another.
enum EFriendMode : int {
    SHARE_Asked = -1,  // he has been asked, and hasn't answered yet
    SHARE_Refused = 0,
    SHARE_NotNow = 1,
    SHARE_On = 2,
};

enum ETypeMsgFr : int { MSG_Text = 1, MSG_Beep = 2, MSG_Appointment = 3, MSG_File = 4 };

// How far a message has come. The service sets others in between; below MSG_Read it is unread.
enum EStatusMsgFr : int {
    MSG_Sending = 50,
    MSG_Created = 60,
    MSG_Failed = 65,
    MSG_Delivered = 70,  // and up to 99
    MSG_Read = 100,
    MSG_ReadAcknowledged = 110,  // its sender knows that it was read
};

// The user, as the service knows him.
struct OwnData {
    DString name, description, icon, socialName, internationalCode;  // icon: a picture's name or its address
    int id = 0, sharedFiles = 0;
    int notices = kAllNotices;  // kAllNotices: the service never told one
};

struct FriendRecord {
    int id = 0;
    DString telephone = {}, name = {}, description = {}, socialName = {}, icon = {};
    EFriendMode myMode = SHARE_Refused, hisMode = SHARE_Refused;
    double myModeEnd = 0;
    int unread = 0, sharedFiles = 0, notices = 0;
    int distance = -1;                         // metres; -1: not told
    std::optional<TPuntoCoord> position = {};  // in the internal datum
    std::optional<double> positionTime = {}, connectionTime = {};
    DString trackLog = {};  // the points since the last list, as lines of a track file joined by ";|"
};

// A file that came with a message, or goes with it.
struct TFileAtach {
    DString name = {}, address = {};  // of what came
    int size = 0;                     // bytes
    TStringNomFitx local = {};        // what the user attaches
};

struct MessageRecord {
    int id = 0, sender = 0, receiver = 0;
    int status = 0, type = MSG_Text;
    DString text = {};
    TTempsUTC time = {};
    std::optional<TFileAtach> attachment = {};
};

// What one reply brought for the main thread.
struct FriendsNews {
    std::optional<OwnData> own;
    std::optional<std::vector<FriendRecord>> friends;  // all of them
    std::optional<std::vector<MessageRecord>> messages;
    int messagesWith = 0;  // the friend whose messages were asked for; 0: everybody's
};

// Where the user is.
struct OwnPosition {
    TPuntoCoord place;
    TTempsUTC time;
};

// A message on its way out.
struct OutgoingMessage {
    int localId = 0, receiver = 0;
    ETypeMsgFr type = MSG_Text;
    DString text;
    TStringNomFitx file;  // empty: none
};

// Somebody whom the user wants to add, and what the service says to it.
struct TNewFriend {
    enum Answer : int {
        Added = 0,
        Unknown = 7,  // he doesn't use the service, and can be invited
        Silent = 8,
        Refused = 11,
        Wrong = 12,
        None = 10,  // the service hasn't answered
    };
    DString telephone = {};  // or e-mail; as the service has corrected it
    DString name = {};
    int id = 0;  // once he is added
    int errorNumber = None;
    DString error = {};
};
