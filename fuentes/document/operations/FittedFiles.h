#pragma once
#include <vector>

class TDatos_VarnoGPS;
class TElementoGPS;

// What "Show all data" fits into the window; `bySettings`: only the kinds that the user chose.
std::vector<TElementoGPS*> FittedFiles(TDatos_VarnoGPS& data, bool bySettings);
