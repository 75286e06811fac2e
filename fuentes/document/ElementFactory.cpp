#include "document/TDatos_VarnoGPS.h"

// Each room adds the kinds that it brings.
TElementoGPS* TDatos_VarnoGPS::CreaElementoGPS(TTipoObjetoGPS tipo, TElementoGPS* /*padre*/) {
    switch (tipo) {
        case OBJ_Multiple:
            return new TElementoGPSMultipleProps;
        default:
            return nullptr;
    }
}

// Each room adds its collection at its place in the data tree.
void Crea_Colecciones(TDatos_VarnoGPS& /*datos*/, TElementoGPS* /*padre*/) {}
