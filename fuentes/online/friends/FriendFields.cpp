#include "online/friends/FriendFields.h"

#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"

namespace {

constexpr int kMasterBit = 0x8000;

struct Row {
    const char *key, *label;
    TEnumTipoMagnitudes magnitude = MAG_None;
    int noticeBit = 0;
};

// In the order of FriendField.
constexpr Row kRows[] = {
    {"CFriend::Phone", "{H791}"},                      // "Telephone or e-mail"
    {"CFriend::Name", "{Q110}"},                       // "Name"
    {"CFriend::Descr", "{L5}"},                        // "Description"
    {"CFriend::icon", "{I24}", MAG_Picture},           // "Icon"
    {"CFriend::Facebook", "{Q111}", MAG_Text},         // "Social network"
    {"CFriend::mid", "{H794}", MAG_Scalar},            // "Number in the service"
    {"CFriend::MyPos", "{H792}"},                      // "My position"
    {"CFriend::HisPos", "{H793}"},                     // "His or her position"
    {"CFriend::MyPosTEnd", "{Q118}", MAG_Time},        // "Shared until"
    {"CFriend::SinPaq_Pos", "{Q120}", MAG_Duration},   // "Time since the last position"
    {"CFriend::SinPaq_Conn", "{Q121}", MAG_Duration},  // "Time since the last connection"
    {"CFriends::Timing", "{H786}", MAG_Counter},       // "Seconds between positions"
    {"CFriends::ActvSt", "{H787}", MAG_Boolean},       // "Connect at the start"
    {"CFriends::Host", "{Q112}"},                      // "Server of the friends service"
    {"CFriends::PushToken", "Token Push", MAG_EncryptedText},
    {"CFriends::intTel", "{Q113}"},                             // "Code of your country"
    {"CFriends::IconSize", "{Q114}", MAG_Counter},              // "Size of the faces on the map"
    {"CFriends::Status", "{Q115}"},                             // "State of the service"
    {"CFriends::Ok", "{Q119}", MAG_Boolean},                    // "Registered"
    {"CFriends::NumMsg", "{Q116}", MAG_Counter},                // "Number of messages"
    {"CFriend::NumShFiles", "{Q117}", MAG_Counter},             // "Number of shared files"
    {"CFriends::NotifConnect", "{Q100}", MAG_Boolean, 1},       // "When connecting"
    {"CFriends::NotifMoving", "{Q101}", MAG_Boolean, 2},        // "When starting to move"
    {"CFriends::NotifMessage", "{Q102}", MAG_Boolean, 4},       // "When there are unread messages"
    {"CFriends::NotifProxim", "{Q103}", MAG_Boolean, 8},        // "When passing near me"
    {"CFriends::NotifState", "{Q104}", MAG_Boolean, 16},        // "When the state changes"
    {"CFriends::NotifMain", "{H862}", MAG_None, kMasterBit},    // "Notices"
    {"CFriends::NotifAll", "{H862}", MAG_Boolean, kMasterBit},  // "Notices"
    {"CFriendsCita::Where", "{Q105}", MAG_Address},             // "Where?"
    {"CFriendsCita::Comment", "{Q107}"},                        // "Comment"
    {"CFriendsCita::WhenF", "{Q108}", MAG_Date},                // "When? Date"
    {"CFriendsCita::WhenH", "{Q109}", MAG_TimeOfDay},           // "When? Time"
};

}  // namespace

TEnumCampo FieldNumberOf(FriendField field) {
    const Row& row = kRows[field];
    return RegistraCampo(row.key, row.label, row.magnitude, -1, -1, 1);
}

FriendField FriendFieldOf(TEnumCampo field) {
    const char* const key = field >= CAMPO_FirstRegistered ? IDCampoRegistrado(field) : nullptr;
    for (int i = 0; key && i < int(std::size(kRows)); i++)
        if (!std::strcmp(kRows[i].key, key)) return FriendField(i);
    return FF_None;
}

void AddFriendFields(TCampos& fields, std::initializer_list<FriendField> added) {
    for (const FriendField field : added) fields.Anyade(FieldNumberOf(field));
}

int NoticeBit(FriendField field) { return field == FF_None ? 0 : kRows[field].noticeBit; }

double NoticeValue(int mask, FriendField field) {
    return mask & NoticeBit(field) && mask & kMasterBit ? 1 : 0;
}

int WithNotice(int mask, FriendField field, bool on) {
    return on ? mask | NoticeBit(field) : mask & ~NoticeBit(field);
}

bool IsNoticeEditable(int mask, FriendField field) {
    return NoticeBit(field) == kMasterBit || (NoticeBit(field) && mask & kMasterBit);
}
