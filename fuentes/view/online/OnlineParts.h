#pragma once

class TRemoteData;
class TVisor_VarnoGPS;

// What the commands of the online services share.

TRemoteData& RemoteData(TVisor_VarnoGPS& view);  // the document's; it keeps the clients
