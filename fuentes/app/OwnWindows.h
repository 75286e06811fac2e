#pragma once
#include <cstdint>

class MyFrame;
class TElementoGPS;

// The panels and dialogs that the window itself opens.

// True when the command opened or closed one of them.
bool RunOwnWindow(MyFrame& window, int id, const char* param);
int OwnWindowState(MyFrame& window, int id);  // -1: not its command
void CreateCentre(MyFrame& window);           // the map
// In the panel, which is opened if need be, or else in a dialog: true when that was confirmed.
bool ShowProperties(MyFrame& window, TElementoGPS* e, bool modal, int field);
