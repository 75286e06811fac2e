#pragma once
#include "base/TStringNomFitx.h"

class TElementoGPS;
class TVisor_VarnoGPS;

// What commands on files share.

bool IsForced(const char* param);  // "/force=1": nothing is to be asked
// Tells the user that it has to be saved first, and saves it, with what is attached. False: he cancelled, or
// its file still isn't up to date.
bool EnsureObjSaved(TVisor_VarnoGPS& view, TElementoGPS& file);
// The same for what is attached to it alone: the photos that have got their places, for instance.
bool EnsureAttachedSaved(TVisor_VarnoGPS& view, TElementoGPS& e, bool isTold = false);
// What is sent of an element: its file, or of a member of a set a copy of it alone. Empty: nothing, as he
// knows.
TStringNomFitx FileToSend(TVisor_VarnoGPS& view, TElementoGPS& e);
// in the desktop's file browser; one that is gone is told
void Show_File_Explorer(const TStringNomFitx& name);
