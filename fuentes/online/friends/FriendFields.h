#pragma once
#include "elements/fields/TValCampo.h"

class TCampos;

// The properties of friends, of the service and of appointments: registered fields, known by their keys.
enum FriendField : int {
    FF_None = -1,
    FF_Phone,
    FF_Name,
    FF_Description,
    FF_Icon,
    FF_SocialName,
    FF_Id,
    FF_MyPosition,
    FF_HisPosition,
    FF_MyPositionEnd,
    FF_SincePosition,
    FF_SinceConnection,
    FF_Period,
    FF_AtStart,
    FF_Host,
    FF_PushToken,
    FF_CountryCode,
    FF_IconSize,
    FF_Status,
    FF_Configured,
    FF_MessageCount,
    FF_SharedFileCount,
    FF_NoticeConnecting,  // these up to the master switch: bits of a notification mask
    FF_NoticeMoving,
    FF_NoticeMessage,
    FF_NoticeNear,
    FF_NoticeState,
    FF_NoticeMain,
    FF_Notices,
    FF_Place,  // of an appointment, as the next ones
    FF_Comment,
    FF_Date,
    FF_Time,
};

TEnumCampo FieldNumberOf(FriendField field);
FriendField FriendFieldOf(TEnumCampo field);  // FF_None: another one
void AddFriendFields(TCampos& fields, std::initializer_list<FriendField> added);

// Notification masks. The master switch silences the others, and only with it they can be changed.
int NoticeBit(FriendField field);  // 0: it is no such field
double NoticeValue(int mask, FriendField field);
int WithNotice(int mask, FriendField field, bool on);
bool IsNoticeEditable(int mask, FriendField field);
