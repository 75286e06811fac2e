#pragma once

class DString;
class TVisor_VarnoGPS;

// Joining the friends service, and being connected with it: the third port of the moving map then asks for
// the friends, and tells them where the user is. Main thread only.

// A switch: disconnects while the service is on. Who hasn't joined yet is shown the terms of the service,
// whose page comes back with `accepted`, and is then asked for his login.
void Click_Command_Friends_Activate(TVisor_VarnoGPS& view, bool accepted = false);
void Click_Command_Friends_Disconnect(
    TVisor_VarnoGPS& view);                      // ends a live channel, too, as that has its port
bool IsFriendsServiceOn(TVisor_VarnoGPS& view);  // false while a live channel is followed

// The port has ended with this detail: it may tell to ask the user for his login again.
void RetryFriends(TVisor_VarnoGPS& view, const DString& detail);

// Each second: the view goes to the senders of a live channel once they are known. The settings of the moving
// map that it has changed come back after it.
void BeatBroadcast(TVisor_VarnoGPS& view);
