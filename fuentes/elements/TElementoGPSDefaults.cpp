// What an element answers that doesn't support an operation.
#include "base/TTemps.h"
#include "elements/TElementoGPS.h"

// With false, SetMenuRaro goes on to offer the submenu of the file that holds the element; a type
// that answers true gets none.
bool TElementoGPS::IsFile() const { return false; }
// A selection needs the permission of all its elements, so one element that keeps this answer
// refuses for the whole selection.
bool TElementoGPS::PermisoBorrarArchivo() { return false; }
void TElementoGPS::Pinta_Elemento(IDCcoord&, TParamsSubTDib*, TTElementoGPS_Sels*) {}
TContenedor* TElementoGPS::GetContenedor(int) { return nullptr; }
TContenedor* TElementoGPS::CreateContenedor(TElementoGPS*) { return nullptr; }
void TElementoGPS::DeleteContenedor() {}
// TElementoGPSMultipleProps::GravaStream stops at the first false, so one element of a type
// without an override keeps the whole selection from being written.
bool TElementoGPS::GravaStream(TFicheroStreamElementoGPS&) { return false; }
// In a selection that is read back, false drops this element alone and the reading goes on with
// the next.
bool TElementoGPS::LeeStream(TFicheroStreamElementoGPS&) { return false; }
bool TElementoGPS::Es_Vacio() const { return false; }
// True because an element without rules of its own has nothing to object to; the text stays as it
// was.
bool TElementoGPS::Valida(DString&) { return true; }
void TElementoGPS::Cambia_Datums_Todo(int, int) {}
bool TElementoGPS::Retorna_Val_Campo_Punto(TEnumCampo, int, TValCampo&, TParamsRetValCampo&) { return false; }
bool TElementoGPS::AnyadeSubCampos(TCampos&, TEnumCampo) { return false; }
bool TElementoGPS::Retorna_Descripcion_Listas(DString&) { return false; }
bool TElementoGPS::Pinta_Descripcion_Listas(IDC&, const TRectIG&) { return false; }
bool TElementoGPS::Pinta_TreeItem(IDC&, TRectIG&) { return false; }
bool TElementoGPS::PropsGotoParentOk() { return false; }
double TElementoGPS::GetScaleMPixZooms() const { return -1; }
int TElementoGPS::Indice_Subobjeto(const TElementoGPS*) const { return -1; }
TElementoGPS* TElementoGPS::GetSubObjeto(int) { return nullptr; }
bool TElementoGPS::Clonate(TParamsClonate&) const { return false; }
bool TElementoGPS::CanDoObtenHijos_Adv_Delayed() { return false; }
// Minus one, with the list untouched, can be told from the 0 of an element that looked for
// children and found none. ListFiles ignores the number and walks the list, so there it simply
// means no children.
int TElementoGPS::ObtenHijos_Adv(VectorP<TElementoGPS>&, TObtenHijosParams*) { return -1; }
TElementoGPS* TElementoGPS::ObtenHijoSelect() { return nullptr; }
bool TElementoGPS::TieneHijos() const { return false; }
bool TElementoGPS::NombreElemNatural() const { return true; }
bool TElementoGPS::RequierePreguntarProy(const TStringNomFitx&) const { return false; }
void TElementoGPS::Obten_Campos_Props(TCampos&) {}
bool TElementoGPS::Campo_Global_Visible(TEnumCampo) const { return true; }
// Neither the value nor the error text is touched. A selection joins these answers with "or", so
// it still reports a change when another of its elements accepts the value.
bool TElementoGPS::Modifica_Campo_Global2(TEnumCampo, TValCampo&, DString&) { return false; }
int TElementoGPS::Tipo_Firma() const { return 0; }
bool TElementoGPS::Cancela_Firma(int) { return true; }
bool TElementoGPS::Desplaza_Orden_hijo(TElementoGPS*, int) { return false; }
bool TElementoGPS::Get_DataField_List(TEnumCampo, TstringConfig*&, TstringConfigRtng*&) { return false; }
bool TElementoGPS::Mantiene_Archivos_Abiertos(const TStringNomFitx&) const { return false; }
bool TElementoGPS::HideElement() { return false; }
void TElementoGPS::VectorQ_ReAllocked() {}
bool TElementoGPS::Visible_Modificable() { return false; }
void TElementoGPS::Visible_Modificado() {}
bool TElementoGPS::Refresh() { return false; }
void TElementoGPS::Set_Default_New_Name() {}
bool TElementoGPS::Busca_Elemento_GPS(const TElementoGPS&) const { return false; }
TElementoGPS* TElementoGPS::LoadElement(TStringNomFitx&, TElementoGPS*, const char*, TElementoGPS*) {
    return nullptr;
}
TElementoGPS* TElementoGPS::Busca_Elemento_GPS_nom(const TStringNomFitx&) { return nullptr; }
bool TElementoGPS::Punto_Interior(const TPuntoCoord&, float) { return false; }
// Zero agrees with ElemN, which has no element to give: a loop from 0 up to Numero() never calls
// it.
int TElementoGPS::Numero() const { return 0; }
TElementoGPS* TElementoGPS::ElemN(int) { return nullptr; }
bool TElementoGPS::CopyObjectToDevice(TElementoGPS&, TElementoGPS&) { return false; }
int TElementoGPS::PuedeEmpilarPropUndo(TEnumCampo) { return 1; }
void TElementoGPS::Deselecciona() {}
// No bit is set. A selection combines these masks with "and", so an element without a path that
// keeps this answer clears both bits for all.
int TElementoGPS::Dragable(int, int) { return 0; }
bool TElementoGPS::Aceptas_Drag(TElementoGPS&, bool) { return false; }
bool TElementoGPS::Desplaza_a(TPuntoCoord&, int, EMoveFlags) { return false; }
bool TElementoGPS::Desplaza_Todo(const vector2D&, float, float, const TDifTemps&) { return false; }
void TElementoGPS::Pinta_Drag(IDCcoord&, const TPointIG&, int, int) {}
bool TElementoGPS::Inserta_Hijo(TElementoGPS&, TParamsInsertaHijo&, DString&) { return false; }
bool TElementoGPS::Saca_Hijo(TElementoGPS&) { return false; }
void TElementoGPS::Saca_Hijo_Destr(TElementoGPS&) {}
bool TElementoGPS::Localiza_SubObjeto(const TPointIG&, IDCcoord&, int&) { return false; }
bool TElementoGPS::Elimina_SubObjeto(int) { return false; }
TTipoObjetoGPS TElementoGPS::Tipo_Obj_Hijo() const { return OBJ_None; }
// A mask of bits: the context menu of a selection tests 8 to see whether an element can be
// deleted, and 0 doesn't count towards it.
int TElementoGPS::PuedeCopiarCortarPegarBorrar() { return 0; }
bool TElementoGPS::PuedePredeterminar() const { return false; }
void TElementoGPS::Predeterminar() {}
// Without an image there is nothing left to read, so this and BitsLoaded answer true, while
// OpenBits, which has nothing to open, answers false.
bool TElementoGPS::LeeImagen(bool, DString&, TMonitorProc*, const char*) { return true; }
bool TElementoGPS::GetProyeccion(TProyeccion&) { return false; }
TPuntoCoord* TElementoGPS::CoordPtr(int) { return nullptr; }
double TElementoGPS::Rumbo(int) { return -1; }
bool TElementoGPS::GetCoordsView(int, TPuntoCoord&, float&, bool&, float&, EPreferedPosView&, int, float&) {
    return false;
}
void TElementoGPS::SetViewedPos(const TPuntoCoord&) {}
// Zero goes with a menu left as it came; the override for a selection returns 1 once it has added
// its commands.
int TElementoGPS::SetMenuPopup(TVectorComandas&, EFlagsContextMenuElemGPS, int) { return 0; }
bool TElementoGPS::Color_Campo_en_Lista(TEnumCampo, TColorIG&, TColorIG&) { return false; }
TElementoGPS* TElementoGPS::CreaElementoToCopy(const char*) { return nullptr; }
int TElementoGPS::BuscaPosHijo(const TElementoGPS*) const { return -1; }
bool TElementoGPS::PropiedadDeleteable(TEnumCampo) { return false; }
bool TElementoGPS::BitsLoaded() { return true; }
bool TElementoGPS::OpenBits(DString&, TMonitorProc*, const char*) { return false; }
void TElementoGPS::CloseBits() {}
void TElementoGPS::ApoyaSuelo(TAltServer&, int*) {}
bool TElementoGPS::Asocia_Icono(const TDibIGyMask&, long long, const TPuntoCoord&) { return false; }
void TElementoGPS::SortBy(TEnumCampo, int, const TPuntoCoord*) {}
double TElementoGPS::GetHeightOnTreeView() { return -1; }
size_t TElementoGPS::MemoriaUsada() { return 0; }
bool TElementoGPS::GetElemTime(TTempsUTC&) { return false; }
bool TElementoGPS::SetElemTime(TTempsUTC&, int) { return false; }
void TElementoGPS::Modifica_Campo_Global(TEnumCampo, int, const char*, double) {}
