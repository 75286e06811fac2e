#pragma once
#include <map>

#include "view/options/TCampoConfigRaro.h"

// The special rows that this room knows itself, by number; gathered at the first use.
using TFilas = std::map<int, TFilaOpciones>;

void Filas_Idioma_Coordenadas(TFilas& filas);
void Filas_Dispositivos(TFilas& filas);
void AddPortRows(TFilas& rows);
void Filas_Archivos(TFilas& filas);
void Filas_Datos(TFilas& filas);
void Filas_Joystick(TFilas& filas);
