/*
 * Builds menus and toolbars as lists of commands, in which an entry may own a whole list as its
 * submenu. Entries and lists copy each other in turn, so a copy shares no submenu with its source.
 * New entries are released into the list once they are filled in.
 */
#include "app/Comandas.h"

#include "elements/TElementoGPS.h"

TItemComanda::TItemComanda() = default;
TItemComanda::TItemComanda(TComandasVarnoGPS id) : id(id) {}
TItemComanda::TItemComanda(const TItemComanda& o)
    : id(o.id),
      nombre(o.nombre),
      param(o.param),
      icono(o.icono),
      defecto(o.defecto),
      submenu(o.submenu ? std::make_unique<TVectorComandas>(*o.submenu) : nullptr) {}
TItemComanda::~TItemComanda() = default;

TVectorComandas::TVectorComandas(const TVectorComandas& o) : nombre(o.nombre) { Anyade(o, false); }

void TVectorComandas::Anyade_Comanda(TComandasVarnoGPS id, bool defecto, const char* nom, const char* param,
                                     const char* icono, int pos, bool) {
    auto item = std::make_unique<TItemComanda>(id);
    item->nombre = nom;
    item->param = param;
    item->icono = icono;
    // Takes the default from the other entries first, so that the new one is the only one.
    if (defecto) SetComandaDefault(-1);
    item->defecto = defecto;
    Anyade(item.release(), pos);
}

void TVectorComandas::Anyade_Popup(const char* titulo, const TVectorComandas& submenu, TComandasVarnoGPS id) {
    auto item = std::make_unique<TItemComanda>(id);
    item->nombre = titulo;
    item->submenu = std::make_unique<TVectorComandas>(submenu);
    Anyade(item.release());
}

void TVectorComandas::Anyade(const TVectorComandas& otro, bool submenu) {
    if (submenu) return Anyade_Popup(otro.nombre, otro);
    // The count is taken beforehand, so a list that is added to itself ends after its original
    // entries.
    for (int i = 0, n = otro.Numero(); i < n; i++) Anyade(new TItemComanda(otro[i]));
}

void TVectorComandas::Anyade(const TVectorComandas& otro, const TElementoGPS* e) {
    for (const TItemComanda& item : otro) {
        // Both words are looked for, since "+submenu+" doesn't contain "+menu+".
        const bool submenu = item.param.strstr("+submenu+") >= 0;
        if (e && (submenu || item.param.strstr("+menu+") >= 0))
            e->SetMenuRaro(*this, item.nombre, item.param, submenu);
        else
            Anyade(new TItemComanda(item));
    }
}

int TVectorComandas::Busca(TComandasVarnoGPS id) const {
    for (int i = 0; i < Numero(); i++)
        if ((*this)[i].id == id) return i;
    return -1;
}

TComandasVarnoGPS TVectorComandas::GetComandaDefault() const {
    for (const TItemComanda& item : *this)
        if (item.defecto) return item.id;
    return -1;
}

// Marks only the first entry with this number. -1 just clears the default, though titles of
// submenus carry -1 as well.
void TVectorComandas::SetComandaDefault(TComandasVarnoGPS id) {
    bool puesto = false;
    for (TItemComanda& item : *this) {
        item.defecto = !puesto && id != -1 && item.id == id;
        puesto |= item.defecto;
    }
}
