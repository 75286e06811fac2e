/*
 * Finds the further files of formats that consist of several, and appends those that exist. A
 * table row gives, for a main extension, the endings that replace it and those that follow the
 * whole name. The main file itself is not added, and an extension without a row adds nothing.
 */
#include "elements/filetypes/CompanionFiles.h"

#include <initializer_list>

#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"

namespace {

struct Companions {
    const char* extension;
    std::initializer_list<const char*> beside;    // in place of the extension
    std::initializer_list<const char*> appended;  // to the whole name
};

const Companions kCompanions[] = {
    {"SHP", {"shx", "dbf", "prj", "cpg", "prt"}, {}},
    {"HDR", {"dem", "bil", "flt", "prj"}, {}},
    {"MPV", {}, {".dbf", ".cpg"}},
    {"ZNA", {}, {".dbf", ".cpg"}},
    {"JPG", {"jgw", "jpgw", "wld", "prj"}, {}},
    {"PNG", {"pgw", "wld", "prj"}, {}},
    {"BMP", {"bpw", "wld", "prj"}, {}},
    {"TIF", {"tfw", "tifw", "wld", "prj"}, {}},
};

}  // namespace

void AddCompanions(const TStringNomFitx& file, VectorS<TStringNomFitx>& files) {
    for (const Companions& kind : kCompanions) {
        if (!file.es_extension(kind.extension)) continue;
        TStringNomFitx found;
        for (const char* extension : kind.beside)
            if (FindSideFile(file, extension, found)) files.Anyade(found);
        for (const char* ending : kind.appended) {
            // Works on a copy, so `file` keeps its name: "roads.mpv" looks for "roads.mpv.dbf",
            // whereas "roads.shp" above looks for "roads.dbf".
            const TStringNomFitx companion = DString(file) << ending;
            if (TFitxUtils::Verifica_Existencia_Archivo(companion)) files.Anyade(companion);
        }
    }
}
