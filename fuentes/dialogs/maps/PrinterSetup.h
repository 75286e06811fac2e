#pragma once

class wxPageSetupDialogData;

// The printer, paper and margins that the user chose; they hold until the program ends.
wxPageSetupDialogData& PageSetup();

// Lets him choose them. False: cancelled.
bool Ejecuta_Print_Dialog();
