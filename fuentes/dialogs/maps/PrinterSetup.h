#pragma once
#include "geo/math/Vector2D.h"

class wxPageSetupDialogData;

// The printer, paper and margins that the user chose; they hold until the program ends.
wxPageSetupDialogData& PageSetup();
vector2D PaperSize(bool landscape);  // millimetres; A4 at first

// Lets him choose them. False: cancelled.
bool Ejecuta_Print_Dialog();
