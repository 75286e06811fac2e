#include "elements/attachments/TContenedorManager.h"

#include <algorithm>

#include "commands/Commands.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

static constexpr int campo_primero = 2851, max_campos = 10;
static TContenedorManager *adjuntos = nullptr, *suelto = nullptr;

TContenedorManager* TContenedorManager::GetGlobalContenedorManager(TElementoGPS* padre, bool editable) {
    if (!adjuntos) adjuntos = new TContenedorManager;
    adjuntos->padre = padre;
    adjuntos->propietario_ = Numero_Elemento(padre);
    adjuntos->editable_ = editable;
    adjuntos->nombre = PtrIdiomaDef->DudazUZI[124];  // "Attached files"
    return adjuntos;
}

TContenedorManager* TContenedorManager::GetGlobalContenedorManager2() {
    if (!suelto) suelto = new TContenedorManager;
    suelto->suelto_ = true;
    return suelto;
}

TContenedorManager::~TContenedorManager() { (this == suelto ? suelto : adjuntos) = nullptr; }

TElementoGPS* TContenedorManager::GetPadre() { return padre = Elemento_Numerado(propietario_); }

TContenedor* TContenedorManager::Contenedor(bool crea) {
    if (suelto_) return &propio;
    TElementoGPS* e = GetPadre();
    if (!e) return nullptr;
    if (crea && !e->GetContenedor(-1)) e->CreateContenedor(nullptr);
    return e->GetContenedor(-1);
}

TFitxCont* TContenedorManager::Fichero(TEnumCampo campo) {
    TContenedor* c = Contenedor();
    const int i = campo - campo_primero;
    return c && c->fitxers.Existe(i) ? &c->fitxers[i] : nullptr;
}

void TContenedorManager::AddFile(const TStringNomFitx& nombre, bool ya_ejecutado) {
    TContenedor* c = Contenedor(true);
    if (!c) return;
    c->ya_ejecutado = ya_ejecutado;
    c->Anyade_Archivo(nombre, nullptr, TipoCont_Default);
    c->TeModifique();
}

void TContenedorManager::Obten_Campos_Props(TCampos& campos) {
    const TContenedor* c = Contenedor();
    const int n = std::min((c ? c->fitxers.Numero() : 0) + editable_, max_campos);
    for (int i = 0; i < n; i++) campos.Anyade(TEnumCampo(campo_primero + i));
}

bool TContenedorManager::Retorna_Val_Campo_Global2(TEnumCampo campo, TValCampo& val, TParamsRetValCampo& p) {
    if (TFitxCont* f = Fichero(campo)) f->Retorna_Val_Campo_Global2(CAMPO_Name, val, p);
    return true;
}

bool TContenedorManager::Modifica_Campo_Global2(TEnumCampo campo, TValCampo& val, DString&) {
    TContenedor* c = Contenedor(true);
    if (!c) return false;
    TFitxCont* f = Fichero(campo);
    if (!val.texto.strlen())
        c->fitxers.EliminaP(f);
    else if (f)
        f->nombre = val.texto;
    else
        c->Anyade_Archivo(val.texto, nullptr, TipoCont_Default);
    c->TeModifique();
    return true;
}

int TContenedorManager::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    constexpr TComandasVarnoGPS of_camera[] = {2354, 2356};  // no desktop has one, so nothing runs them
    if (flags & CME_Solo_Elemento && editable_ && HasDeviceCamera())
        for (const int comanda : of_camera) menu.Anyade_Comanda(comanda);
    return menu.Numero() > 0;
}
