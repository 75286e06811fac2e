#pragma once

// Dialogs that the property panels open for fields of certain magnitudes. Called once, at the program's
// start.
void RegisterDialogs();
