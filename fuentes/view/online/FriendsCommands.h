#pragma once
#include "base/TStringNomFitx.h"
#include "online/friends/FriendsData.h"

class TElementoGPS;
class TFriend;
class TFrMessage;
class TVisor_VarnoGPS;

// What commands, the chat and the data tree do with friends. Failures are shown. Main thread only.

// Null: nothing was sent. An empty text only goes with a file.
TFrMessage* Friends_SendMessage(TVisor_VarnoGPS& view, TFriend& receiver, const DString& text,
                                ETypeMsgFr type, const TStringNomFitx& file = "");
// Asks for the text that goes with it. A waypoint goes as a file of its own.
void Click_Command_Popup_SendTo_Friend_paso2(TVisor_VarnoGPS& view, TElementoGPS& sent, TFriend& receiver);
void Click_Command_Friends_DownloadAtach(TVisor_VarnoGPS& view, TFrMessage& message);  // after a question
void Click_Command_Friends_Chat(TVisor_VarnoGPS& view, TFriend& with);

// each second: takes what the service has told, and tells it
void ActuDlgMensajesFriends(TVisor_VarnoGPS& view);
