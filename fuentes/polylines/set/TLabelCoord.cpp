/*
 * Draws a label's text where its position falls on the canvas, and reads and writes it in one
 * order: first the position, then the text.
 */
#include "polylines/set/TLabelCoord.h"

#include "canvas/IDCcoord.h"
#include "files/TFicheroZKV.h"

void TLabelCoord::Pinta(IDCcoord& dc) const {
    if (TPointIG pixel; dc.cvar(*this, pixel)) dc.TextOut(pixel, texto);
}

void TLabelCoord::Lee(TFicheroZKV& file, EProyeccion form) {
    TPuntoCoord::Lee(file, form);
    file >> texto;
}

void TLabelCoord::Guarda(TFicheroZKV& file, EProyeccion form) const {
    Graba(file, form);
    file << texto;
}

int TLabelCoord::Memoria_Usada() const { return int(sizeof *this) + texto.strlen(); }
