/*
 * Reads an installation's gps.ini and works out its two folders. The root is chosen first, as both
 * a macro and the fallbacks build on it. Each setting is then cut to its first entry, freed of
 * quotes and macros, and used only if that leaves an absolute path.
 */
#include "install/InstallationFolders.h"

#include "base/System.h"
#include "files/ini/IniText.h"

namespace downloader {

InstallationFolders InstallationFolders::Of(const DevicePath& settings) {
    const IniText ini(SmallFile(Below(settings, "gps.ini")), IniText::LAST_Counts);
    const auto value = [&](const char* section, const char* key) {
        std::string room;
        const char* const text = ini.Lee(section, key, room);
        return DString(text ? text : "");
    };
    DString documents;
    Mac_GetPathDocs(documents);
    // Only a value that is there and isn't "1" makes the settings folder the root; with none it is
    // "VarnoGPS" in the documents.
    const DString besideDocuments = value("General", "MAC_AskFolderCreationInDocuments2");
    const DevicePath root = besideDocuments.strlen() && besideDocuments != "1"
                                ? settings
                                : std::string(documents.c_str()) + "/VarnoGPS";
    InstallationFolders folders;
    // The first one of a list counts. It may begin with a macro, so that it stays right when folders move.
    const auto first = [&](const char* key, const char* usual) -> DevicePath {
        VectorS<DString> listed;
        value("Directorios", key).Separa_En_Palabras_SinEspacios(";", listed);
        DString folder = listed.Numero() ? listed[0] : DString();
        folder.Saca_Comillas();
        for (const auto& [macro, real] : {std::pair("$(VarnoGPSData)", settings),
                                          {"$(VarnoGPSMyDocs)", root},
                                          {"$(VarnoGPSMaps)", folders.maps},
                                          {"$(VarnoGPSTracks)", folders.tracks}})
            if (folder.View().starts_with(macro)) folder.Sustituye(macro, real.c_str());
        return folder.View().starts_with('/') ? Below(folder.c_str(), "") : root + "/" + usual;
    };
    // Maps must come first: a tracks entry "$(VarnoGPSMaps)/flown" needs them, and with maps at
    // "/a" gives "/a/flown".
    folders.maps = first("Maps2", "maps");
    folders.tracks = first("Vuelos", "tracks");
    return folders;
}

}  // namespace downloader
