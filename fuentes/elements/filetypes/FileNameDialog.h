#pragma once
#include <functional>

#include "elements/filetypes/FileTypes.h"

// Asks the user for the names of files, and remembers the files that he used.
//
// The dialog is the toolkit's, or one that the window brings (TOpenFileNameVarno). Main thread only.

class TFileThumbPaint;

enum EModo_Get_Nombre_Archivo : int {
    GNA_Abrir = 0,
    GNA_AbrirVarios = 1,
    GNA_Seleccionar = 2,  // as GNA_Destino
    GNA_Guardar = 3,      // asks before a file is replaced
    GNA_Destino = 4,      // no dialog: the proposed name is the answer
};

// Takes names off the list that a dialog is about to offer.
using FileFilterFunction = std::function<void(VectorS<TStringNomFitx>&)>;

// False: cancelled. `name` is the proposed name, then the chosen one; `subtype` the format in the same way.
// A saved name has an extension, and its format is the one that the extension tells. `names` receives all
// names of an opening dialog. `folder` is where it opens, unless the proposed name has a folder. The filter
// and the painter of previews are for the window's own dialog, `zoom` (go to what is opened) comes from it.
bool Get_Nombre_Archivo(ETipoArchivo type, TStringNomFitx& name, EModo_Get_Nombre_Archivo mode,
                        const char* title, VectorS<TStringNomFitx>* names = nullptr,
                        const char* folder = nullptr, ESubtipoArchivo* subtype = nullptr,
                        const FileFilterFunction& filter = {}, TFileThumbPaint* thumbnails = nullptr,
                        bool* zoom = nullptr);

// Puts the file in front of the recent ones: of all, of its kind, and of the desktop. The hints are those of
// TipoExtension.
void Nuevo_Archivo_Recent(const TStringNomFitx& name, TTipoObjetoGPS hint = OBJ_None,
                          ETipoArchivo type = TA_None);

// ---- A dialog of the window's own

struct TOpenFileNameVarno {
    // What it is to ask.
    EModo_Get_Nombre_Archivo modo = GNA_Abrir;
    TStringNomFitx nombre;
    DString title;
    DString carpeta;  // or several, joined by ";"
    DString extension, filtro;
    DString carpetas;  // of each format, each followed by "|"
    int indice = 0;    // of the filter's entry that is chosen at first, from 1; 0: any
    FileFilterFunction filterFunction;
    TFileThumbPaint* thumbnails = nullptr;
    bool neverOtherFolders = true;  // offers no folders but these

    // Its answer. `index` is then the entry that the user chose.
    bool accepted = false;
    TStringNomFitx chosen;
    bool zoom = false;
};

struct TOpenFileNameVarnoPriv : TOpenFileNameVarno {
    TVecDatosSubtipo lista;

    // False: there is no such kind of dialog.
    bool Rellena(ETipoArchivo type, const TStringNomFitx& name, EModo_Get_Nombre_Archivo mode,
                 const char* title, const char* folder = nullptr, const ESubtipoArchivo* subtype = nullptr);
};

// What is replaced when something is saved under this name: the file itself or, as elevation models and
// shapefiles have several, one of these. False: nothing.
bool FindReplaced(const TStringNomFitx& name, TStringNomFitx& old);

void NomArchivos_SetCallbackFileOpen(std::function<void(TOpenFileNameVarno&)> dialog);  // empty: none
