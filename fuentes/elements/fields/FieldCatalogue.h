#pragma once
#include <string>
#include <unordered_map>

#include "base/DString.h"
#include "base/TUnidades.h"
#include "base/Vectors.h"
#include "elements/TTipoObjetoGPS.h"
#include "elements/fields/FieldNumber.h"

// The catalogue of data fields: all that an element can show or edit, by number.
//
// A field has a name, a magnitude that chooses its units, an icon and a width in lists. The numbers stand in
// stored files and never change. Built-in ones go up to 3302, by area in blocks of a hundred: 0 live
// position, 100 tracks, 300 moving map, 700 waypoints, 800 maps, 1200 routes, 2300 polylines, 2700 every
// element. Others are registered while the program runs, from 10000 up; their key names them across runs and
// files.
//
// Who needs their constants includes Fields.h, and is compiled again when a field is added. Main thread only.

class TCampos;

// ---- Names

void Nombre_Campo(TEnumCampo field, DString& text, int form = 0);  // 0 full, 1 short, 2 the third one
// With the key of a registered one, and the number, in prototype mode.
void Nombre_Campo_Ex(TEnumCampo field, DString& text, bool withNumber);
void Abreviacion_Campo(TEnumCampo field, DString& text);  // for heads of lists
void Hint_Campo(TEnumCampo field, DString& text);

// ---- Values and their place on the screen

TEnumTipoMagnitudes Magnitud_Campo(TEnumCampo field);
TEnumUnidades Unidad_Campo(TEnumCampo field);  // the user's
const char* Str_Unidad_Campo(TEnumCampo field);
int Decimales_Display_Campo(TEnumCampo field);
int IDicon_Campo(TEnumCampo field);   // cell of the strip "buttonsCampos16"; 0 or less: none
int Espesor_Campo(TEnumCampo field);  // width in lists, in pixels
// Heights in the property sheet, of the value and of its label (-1: as usual). The answer is the magnitude.
TEnumTipoMagnitudes AlturaProps_Campo(TEnumCampo field, int& value, int& label);
int Tipo_Archivo_Campo(TEnumCampo field);  // the kind of file dialog for a field that names a file
bool Es_Campo_Ok(TEnumCampo field);
// read from a file: MAG_None when there is no such one
TEnumTipoMagnitudes MagnitudeOfFile(int quantity);

// ---- Registered fields

struct TCampoRegistrado {
    int id = -1;    // its TEnumCampo
    DString clave;  // unique, such as "TrkPnt:velcad"
    DString nombre;
    DString nombre_sin_traducir;  // when `nombre` was made from text references such as "{E12}"
    int magnitud = 0;
    int grupo = -1;    // TTipoObjetoGPS whose elements have it
    int comando = -1;  // that it runs
    int mostrar = 1;
};

// In the order of their numbers; none ever leaves.
class TCamposRegistrados : public VectorP<TCampoRegistrado> {
public:
    TCamposRegistrados() : VectorP(0, 10, true) {}
    TCampoRegistrado* Busca(TEnumCampo field);
    TCampoRegistrado* Busca(const char* key);
    TCampoRegistrado& Register(const char* key);                     // a new one, or the one with that key
    void Anyade_CamposR_tipo(TCampos& fields, TTipoObjetoGPS type);  // appends those of that group

private:
    std::unordered_map<std::string, TCampoRegistrado*> keys_;
};

TCamposRegistrados& RegisteredFields();

// Registers a field, or finds the one with that key, which then takes the magnitude. A key that begins with
// "TrkPnt:", "Wpt:" or "Trk:" chooses the group.
TEnumCampo RegistraCampo(const char* key, const char* name, TEnumTipoMagnitudes quantity, int group,
                         int command, int show);
TEnumCampo BuscaCampoRegistrado(const char* key);  // by its key, or a number as text; -1: none
const char* IDCampoRegistrado(TEnumCampo field);   // its key, or null
int GetCommandCampoReg(TEnumCampo field);          // -1: none
int GetShowCampoReg(TEnumCampo field);
void Campos_ReTranslate();  // after a change of language
void Campos_DeleteGlobals();

// ---- IGC files

void Guarda_LXVG_FIELD_Campo(TEnumCampo field, DString& line);  // "LXVG FIELD:key,name,magnitude"
TEnumCampo Lee_LXVG_FIELD_Campo(const DString& line);           // registers it; -1: no such line
TEnumCampo Busca_Campo_IGC3(const DString& code);               // of a three-letter extension; -1: none
void Set_Campo_IGC3(TEnumCampo field, DString& code);           // "XXX" when it has none
