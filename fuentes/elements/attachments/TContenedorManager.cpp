/*
 * Shows the files attached to an element as a row of fields, and turns an edit of a field into a
 * change of the list. Panels get a shared instance that is aimed at another element by the next
 * request, so it mustn't be kept as if it belonged to one. The element is held by its number and
 * looked up again on access, and the fields reach the files through Contenedor and File.
 */
#include "elements/attachments/TContenedorManager.h"

#include <algorithm>

#include "commands/Commands.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

// A field's number gives the index: 2853 is `fitxers[2]`. When a file is removed, those behind it
// move down one field.
static constexpr int kFirstField = 2851, kMaxFields = 10;

TContenedorManager* TContenedorManager::GetGlobalContenedorManager(TElementoGPS* parent, bool editable) {
    static RefElemento common;
    RefElemento& asked = StandIns::Asked(common);
    auto* shown = dynamic_cast<TContenedorManager*>(static_cast<TElementoGPS*>(asked));
    if (!shown) asked = shown = new TContenedorManager;
    shown->padre = parent;
    shown->owner_ = NumberOfElement(parent);
    // Set on each request, since the instance may have served another element before.
    shown->editable_ = editable;
    shown->nombre = PtrIdiomaDef->DudazUZI[124];  // "Attached files"
    return shown;
}

TContenedorManager* TContenedorManager::GetGlobalContenedorManager2() {
    static RefElemento known;
    // The cast is unchecked, so nothing but a TContenedorManager may be stored in `known`.
    auto* loose = static_cast<TContenedorManager*>(static_cast<TElementoGPS*>(known));
    if (!loose) known = loose = new TContenedorManager;
    loose->loose_ = true;
    return loose;
}

TElementoGPS* TContenedorManager::GetPadre() { return padre = NumberedElement(owner_); }

TContenedor* TContenedorManager::Contenedor(bool create) {
    if (loose_) return &own;
    TElementoGPS* e = GetPadre();
    if (!e) return nullptr;
    // Just the callers that write ask for this; merely showing an element doesn't give it an empty
    // container.
    if (create && !e->GetContenedor(-1)) e->CreateContenedor(nullptr);
    return e->GetContenedor(-1);
}

TFitxCont* TContenedorManager::File(TEnumCampo field) {
    TContenedor* c = Contenedor();
    const int i = field - kFirstField;
    return c && c->fitxers.Existe(i) ? &c->fitxers[i] : nullptr;
}

void TContenedorManager::AddFile(const TStringNomFitx& name, bool alreadyRun) {
    TContenedor* c = Contenedor(true);
    if (!c) return;
    // The mark covers the whole container: when true, proximity searches pass over the other
    // files, too.
    c->ya_ejecutado = alreadyRun;
    c->Anyade_Archivo(name, nullptr, TipoCont_Default);
    c->TeModifique();
}

void TContenedorManager::Obten_Campos_Props(TCampos& fields) {
    const TContenedor* c = Contenedor();
    // Three files give 2851 to 2853, and 2854 to attach another; with ten or more there is no
    // field for attaching.
    const int files = std::min(c ? c->fitxers.Numero() : 0, kMaxFields);
    for (int i = 0; i < files; i++) fields.Anyade(TEnumCampo(kFirstField + i));
    // "Attach a file..."
    if (editable_ && files < kMaxFields)
        fields.Anyade(TEnumCampo(kFirstField + files))->etiqueta = PtrIdiomaDef->Menu[4002];
}

bool TContenedorManager::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& val, TParamsRetValCampo& p) {
    if (TFitxCont* f = File(field)) f->Retorna_Val_Campo_Global2(CAMPO_Name, val, p);
    return true;
}

bool TContenedorManager::Modifica_Campo_Global2(TEnumCampo field, TValCampo& val, DString&) {
    TContenedor* c = Contenedor(true);
    if (!c) return false;
    // With two files, a name typed into 2852 replaces the second one's, and one typed into 2853
    // finds no file and attaches a third.
    TFitxCont* f = File(field);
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
    constexpr TComandasVarnoGPS kOfCamera[] = {2354, 2356};  // no desktop has one, so nothing runs them
    if (flags & CME_OnlyElement && editable_ && HasDeviceCamera())
        for (const int command : kOfCamera) menu.Anyade_Comanda(command);
    return menu.Numero() > 0;
}
