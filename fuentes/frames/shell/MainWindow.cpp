/*
 * Defines the global pointer to the main window, initially null.
 */
#include "frames/shell/MainWindow.h"

MainWindowBase* MainWindow = nullptr;
