#include "frames/shell/MainWindow.h"

TVentanaPrincipal* VentanaPrincipal = nullptr;
