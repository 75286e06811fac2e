/*
 * Defines a global TVentanaPrincipal pointer, null until something sets it.
 */
#include "app/VentanaPrincipal.h"

TVentanaPrincipal* VentanaPrincipal = nullptr;
