/*
 * Hands maps a common list of layers when their blocks name the same file, and counts the users of
 * each list. Lee looks for the path among the lists held; Share adds a user, Descarga takes one
 * off, and DescargaNoUsados removes the lists without users, so it has to come after the other
 * two. Saving a private list to its external file turns it into a shared one, except for
 * PersonalPOIs.vlayb.
 */
#include "polylines/layers/TGestorCapas.h"

#include "base/threads/MainThread.h"
#include "files/folders/SafePaths.h"

TGestorCapas GestorCapas;

TGestorCapas::~TGestorCapas() {
    for (TCapasPolilineasMain& layers : *this) layers.padre = nullptr;
}

// A shared list's name is the whole path of its file.
bool TGestorCapas::Lee(TFicheroZKV& file, const TStringNomFitx& mapFile, TCapasPolilineasMain** layers,
                       DString& error, const char* icons, TMonitorProc* monitor) {
    TCapasPolilineasMain* own = *layers;
    TStringNomFitx sharedName;
    own->SmellNameL(file, error, sharedName);
    if (!sharedName.strlen()) return own->LeeL(file, error, icons, monitor, false);

    TStringNomFitx path = mapFile;
    path.Set_nom_fitx_ext(PlainFileName(sharedName.View()));
    FindInAnyCase(TStringNomFitx(path), path);
    for (TCapasPolilineasMain& shared : *this) {
        if (shared.nombre.Strcmp(path)) continue;
        own->SkipAllL(file);
        // The list is already in place here; counting it again would keep it too long, and the
        // delete below would destroy it.
        if (&shared == own) return true;
        // Share needs the map from the private list, so it comes before the delete.
        Share(shared, own->padre);
        delete std::exchange(*layers, &shared);
        return true;
    }
    if (DString ignored; own->LeeX(path, ignored, icons, monitor)) {
        own->SkipAllL(file);
        own->nombre_fitx = sharedName;
        own->nombre = path;
        Share(*own, own->padre);
        DescargaNoUsados();
        return true;
    }
    // The named file couldn't be read, so the block embedded in the map serves, and the path is
    // kept for GuardaCambiosCapas to write to.
    if (!own->LeeL(file, error, icons, monitor, false)) return false;
    own->nombre_fitx = path;
    return true;
}

void TGestorCapas::Share(TCapasPolilineasMain& layers, TElementoGPS* map) {
    const std::lock_guard change(ShownData);  // a job reads the map
    if (Busca_Numero(&layers) < 0) Anyade(layers);
    layers.num_usos++;
    if (!layers.padre) layers.padre = map;
    if (map) users_[&layers].emplace_back(map);
}

bool TGestorCapas::Descarga(TCapasPolilineasMain* layers, const TElementoGPS* map) {
    const std::lock_guard change(ShownData);
    if (Busca_Numero(layers) < 0) return false;
    std::vector<RefElemento>& users = users_[layers];
    std::erase_if(users, [&](const TElementoGPS* user) { return !user || user == map; });
    // Without knowing who leaves, none of them is a safe parent.
    layers->padre = --layers->num_usos > 0 && map && !users.empty() ? users.front() : RefElemento();
    return true;
}

void TGestorCapas::DescargaNoUsados() {
    // Runs backwards so that a removal doesn't shift the entries still to be looked at.
    for (int i = Numero() - 1; i >= 0; i--) {
        if ((*this)[i].num_usos > 0) continue;
        // The key is the list's address, which a later list may get, so the users must not outlive
        // it.
        users_.erase(&(*this)[i]);
        Elimina(i);
    }
}

bool TGestorCapas::GuardaCambiosCapas(TCapasPolilineasMain* layers, DString& error) {
    if (layers->nombre.es_extension("vlayb"))
        return layers->GravateComo(layers->nombre, error, nullptr, nullptr);
    return !layers->nombre_fitx.strlen() || Transforma_Capas_a_VlayB_Externo(layers, error);
}

bool TGestorCapas::Transforma_Capas_a_VlayB_Externo(TCapasPolilineasMain* layers, DString& error) {
    const bool shared = Busca_Numero(layers) >= 0;
    if (!layers->GravateComo(shared ? layers->nombre : layers->nombre_fitx, error, nullptr, nullptr))
        return false;
    if (shared || layers->nombre_fitx.nom_fitx_ext() == "PersonalPOIs.vlayb") return true;
    layers->nombre = layers->nombre_fitx;
    Share(*layers, layers->padre);
    DescargaNoUsados();
    return true;
}
