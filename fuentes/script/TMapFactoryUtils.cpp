/*
 * Reads an XML tree, prunes it in memory by platform and only then writes it, so a failed read
 * leaves the output untouched. CheckItems walks the tree from the top, and CheckPlatform decides
 * on one element by the lists that TakeList strips from it. The root itself is never tested, so it
 * stays.
 */
#include "script/TMapFactoryUtils.h"

#include "base/Vectors.h"
#include "files/TFicheroZKV.h"
#include "files/markup/TGestorXML.h"
#include "files/translations/TIdiomaDef.h"

namespace {

using Names = VectorS<DString>;

// Takes the item's children of that name out, and answers the names in the last one.
Names TakeList(TItemXML& item, const char* name) {
    Names names;
    bool seen = false;
    // Backwards, since removing a child moves the later ones down. The last child of that name
    // therefore counts, and earlier ones are merely removed.
    for (int i = item.Numero() - 1; i >= 0; i--) {
        if (item[i].Nombre != name) continue;
        if (!std::exchange(seen, true)) item[i].Value.Separa_En_Palabras_SinEspacios(",", names);
        item.Elimina(i);
    }
    return names;
}

bool CheckPlatform(TItemXML& item, const Names& platforms) {
    const auto meets = [&](const Names& names) {
        for (const DString& name : names)
            for (const DString& platform : platforms)
                if (name == platform) return true;
        return false;
    };
    const Names only = TakeList(item, "add"), never = TakeList(item, "remove");
    // An exclusion beats an inclusion, and without inclusions every platform will do. For "A|B",
    // add "B,C" keeps the element, but remove "A" beside it drops it.
    return !meets(never) && (!only.Numero() || meets(only));
}

void CheckItems(TItemXML& item, const Names& platforms) {
    for (int i = item.Numero() - 1; i >= 0; i--)
        if (CheckPlatform(item[i], platforms))
            CheckItems(item[i], platforms);
        else
            item.Elimina(i);
}

}  // namespace

bool TMapFactoryUtils::CreateSpecificVXML(const TStringNomFitx& input, const TStringNomFitx& output,
                                          const char* rootName, const DString& platforms, DString& error) {
    TFicheroZKV file;
    if (!file.Abre(input, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text)) {
        error.Dsprintf(PtrIdiomaDef->DudazUZI[50], input.c_str());  // "File not found: %s"
        return false;
    }
    TItemXML root(rootName);
    if (!TGestorXML().LeeItem(file, root, error)) return false;
    Names names;
    platforms.Separa_En_Palabras_SinEspacios("|", names);
    CheckItems(root, names);
    return TGestorXML().Guarda(output, root, error);
}
