/*
 * Names files for cards and devices and gets them onto the medium. FolderInCopy builds a path part
 * by part through NameInFolder, so each level follows the spelling already there. The flush
 * functions share one helper that opens the folder and passes its handle to fsync or syncfs.
 */
#include "files/folders/VolumeFiles.h"

#include <fcntl.h>
#include <unistd.h>

#include <filesystem>
#include <ranges>
#include <set>

#include "files/folders/SafePaths.h"

TStringNomFitx NameInFolder(const TStringNomFitx& file, const TStringNomFitx& folder) {
    const bool onVolume = folder.strchr('/') >= 0 && folder.Obten_Unidad().strlen();
    TStringNomFitx name = onVolume ? PlainFileName(file.nom_fitx_ext().View()) : file.nom_fitx_ext();
    name.Set_Path(folder);
    if (onVolume) FindInAnyCase(TStringNomFitx(name), name);
    return name;
}

TStringNomFitx FolderInCopy(TStringNomFitx file, const TStringNomFitx& main, TStringNomFitx folder) {
    if (!file.Quita_Path_ifposible(main)) return folder;
    const std::string between(file.npath().View());
    // "es/north" below "/card" gives "/card/es" first and then "/card/es/north".
    for (const auto part : std::views::split(between, '/'))
        if (!part.empty()) folder = NameInFolder(std::string(part.begin(), part.end()).c_str(), folder);
    return folder;
}

bool FitsVolumeFormat(const TStringNomFitx& folder, long long bytes) {
    // 32 bits allow up to 4294967295 bytes. If pathconf can't tell, the file counts as fitting.
    constexpr long kFatBits = 32;
    return bytes < 1LL << kFatBits || !folder.Obten_Unidad().strlen() ||
           pathconf(folder.Obten_Unidad_Formateada(false), _PC_FILESIZEBITS) != kFatBits;
}

static void Flush(const char* folder, int (*flush)(int)) {
    // A folder that can't be opened is passed over without notice.
    if (const int handle = open(folder, O_RDONLY | O_DIRECTORY | O_CLOEXEC); handle >= 0) {
        flush(handle);
        close(handle);
    }
}

void FlushFolder(const TStringNomFitx& folder) { Flush(folder, fsync); }

void FlushFoldersOf(const std::vector<std::string>& files) {
    std::set<std::string> folders;
    // "/card/a.gpx" becomes "/card/.", and a bare "a.gpx" becomes "." instead of an empty path.
    for (const std::string& file : files) folders.insert(std::filesystem::path(file).replace_filename("."));
    for (const std::string& folder : folders) FlushFolder(folder.c_str());
}

void FlushVolume(const TStringNomFitx& folder) { Flush(folder, syncfs); }
