/*
 * Decides which attached files may run and with what: the sound thread, a viewer of this program
 * or the desktop. Ejecuta_Contenedor picks the files of a container by mode and settings, plays
 * its sounds as one list and passes the others singly to Ejecuta_Adjunto. What the user asked for
 * opens at once and can report an error; what an alarm or a nearby point triggers is posted to the
 * view, and its errors are dropped. Local files meant for the desktop pass through
 * Ejecuta_Archivo_Externo, which refuses programs.
 */
#include "view/attachments/Attachments.h"

#include <filesystem>
#include <fstream>

#include "base/Meanwhile.h"
#include "base/System.h"
#include "dialogs/TForm_Test_vRTF.h"
#include "elements/attachments/TContenedor.h"
#include "elements/filetypes/FileTypes.h"
#include "elements/lifetime/RefElemento.h"
#include "files/TFicheroZKV.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/io/DiskPath.h"
#include "files/translations/TIdiomaDef.h"
#include "navigation/services/TThreadPitidos.h"
#include "net/http/HttpTransfer.h"
#include "settings/TConfig.h"
#include "view/Messages.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/WindowCallbacks.h"
#include "view/navigation/ProximityAlarms.h"

namespace {

enum class Player { Text, Photo, Sound, Desktop };

bool HasExtension(const TStringNomFitx& file, std::initializer_list<const char*> extensions) {
    return std::ranges::any_of(extensions,
                               [&](const char* extension) { return file.es_extension(extension); });
}

// The order matters: a web address that ends in "mp3" goes to the desktop, not to the sound
// player. Unknown extensions end up there too.
Player PlayerOf(const TStringNomFitx& file) {
    if (IsWebAddress(file.View())) return Player::Desktop;
    if (HasExtension(file, {"wav", "mp3", "ogg"})) return Player::Sound;
    if (HasExtension(file, {"jpg", "jpeg", "bmp", "vbmp", "png", "svg"})) return Player::Photo;
    return HasExtension(file, {"txt", "htm", "html", "xhtml"}) ? Player::Text : Player::Desktop;
}

// By its name and by how it begins: on a receiver's card every file has the right to be executed. The desktop
// gives our own scripts, jobs and workspaces back to this program, which would start them.
bool IsProgram(const std::filesystem::path& path) {
    constexpr size_t kHeadBytes = 4096;
    const TStringNomFitx name(path.c_str());
    const TTipoObjetoGPS kind = TipoExtension(name);
    if (kind == OBJ_Script || kind == OBJ_MapCreation || kind == OBJ_Quality || kind == OBJ_Workspace)
        return true;
    if (HasExtension(name,
                     {"desktop", "appimage", "run",  "bin", "sh",   "bash",    "csh",       "py",  "pl",
                      "rb",      "jar",      "jnlp", "exe", "com",  "bat",     "cmd",       "msi", "scr",
                      "lnk",     "vbs",      "deb",  "rpm", "snap", "flatpak", "flatpakref"}))
        return true;
    // Filled with zeros, so that a file shorter than the buffer can be compared in the same way.
    // The desktop entry's header is searched for in the whole buffer, as comments may stand before
    // it.
    std::string head(kHeadBytes, '\0');
    std::ifstream(path, std::ios::binary).read(head.data(), kHeadBytes);
    return head.starts_with("\177ELF") || head.starts_with("#!") || head.starts_with("MZ") ||
           head.find("[Desktop Entry]") != head.npos;
}

// Unless the user asked, the live settings decide for each kind, and pages stay closed. External
// files pass here in every mode, but Ejecuta_Adjunto still drops those that only the desktop could
// open.
bool IsWanted(ETiposFitxCont kind, RunMode mode, int which) {
    const auto& live = Config->TiempoReal;
    const bool asked = mode == RUN_Asked;
    switch (kind) {
        case TipoCont_Sonido:
            return asked || (live.PlaySoundsAttached && which != FILES_WithoutSounds);
        case TipoCont_Foto:
            return asked || live.PlayImagesAttached;
        case TipoCont_Logo_Unknown:  // the user hears why it isn't shown
            return asked;
        case TipoCont_Video:
            return asked || live.PlayVideosAttached;
        case TipoCont_Texto:
            return asked || live.PlayTextsAttached;
        case TipoCont_Html:
            return asked;
        default:
            return kind == TipoCont_Externo;
    }
}

// The file that matches AlarmWithoutAsk, in upper or lower case, is kept apart: FILES_ButUnasked
// leaves it out and FILES_OnlyUnasked leaves out the others. Any other `which` makes no difference
// between them.
bool IsChosen(const TFitxCont& file, RunMode mode, int which) {
    const bool unasked =
        !DString(file.nombre.nom_fitx_ext()).Strcmpi(Config->TiempoReal.AlarmWithoutAsk.d_str());
    return IsWanted(file.tipo_fitx, mode, which) && which != (unasked ? FILES_ButUnasked : FILES_OnlyUnasked);
}

// Returns false so that callers can chain it after a failed attempt with `||`.
bool NotFound(const TStringNomFitx& file, DString& error) {
    error = WithName(PtrIdiomaDef->DudazUZI[50], file);  // "File not found: %s"
    return false;
}

TEnumTipoWav SoundKind(RunMode mode) { return mode == RUN_Alarm ? WAV_Alarm : WAV_General; }

}  // namespace

bool Ejecuta_Contenedor(TVisor_VarnoGPS& view, TContenedor& attached, RunMode mode, DString& error,
                        int which) {
    // Keeps the files from starting again while the user stays near. A file chosen by its index
    // isn't held back.
    if (which < 0 && mode == RUN_Proximity && attached.ya_ejecutado) return false;
    attached.SmellFile();
    // A viewer is a window, and the container may be gone when that has closed.
    VectorS<TStringNomFitx> sounds, others;
    for (int i = 0; i < attached.fitxers.Numero(); i++) {
        // An index of 0 or more selects exactly that file, past all settings; a negative `which`
        // is one of the FILES_ selections, which IsChosen judges.
        if (which >= 0 ? i != which : !IsChosen(attached.fitxers[i], mode, which)) continue;
        TStringNomFitx file = attached.fitxers[i].nombre;
        if (!TFitxUtils::Verifica_Existencia_Archivo(file)) attached.VerificaPathSymbols(file);
        (PlayerOf(file) == Player::Sound ? sounds : others).Anyade(file);
    }
    // From here on `attached` may be touched only after `alive` has been tested.
    const RefElemento owner = attached.GetPadre(), alive = &attached;
    bool ran = sounds.Numero() &&
               (ThreadPitidos->Ejecuta_WAVs(sounds, SoundKind(mode)) || NotFound(sounds[0], error));
    // With `|=` the remaining files are tried even after one has run; `||` would stop at the first
    // success.
    for (const TStringNomFitx& file : others) ran |= Ejecuta_Adjunto(view, owner, file, mode, error);
    // FILES_OnlyUnasked doesn't set the mark, so a later call can still run the other files.
    if (ran && alive && mode == RUN_Proximity && which != FILES_OnlyUnasked) attached.ya_ejecutado = true;
    return ran;
}

bool Ejecuta_Adjunto(TVisor_VarnoGPS& view, TElementoGPS* owner, const TStringNomFitx& file, RunMode mode,
                     DString& error) {
    const Player player = PlayerOf(file);
    if (player == Player::Sound)
        return ThreadPitidos->Ejecuta_WAV(file, SoundKind(mode)) || NotFound(file, error);
    if (mode == RUN_Asked) {
        return player == Player::Photo  ? Ejecuta_Visor_Fotos_Contenedor(view, owner, file, error)
               : player == Player::Text ? Ejecuta_Visor_Textos_Contenedor(file, error)
                                        : Ejecuta_Archivo_Externo(file, error);
    }
    // Nothing is handed to the desktop unless the user asked for it.
    if (player == Player::Desktop) return false;
    if (player == Player::Photo && mode != RUN_Alarm && view.Tool<ProximityAlarms>().IsCameraNear())
        return false;
    // The call runs later, so it holds its own copy of the file name and a RefElemento, as the
    // owner may be gone by then. The true below means that the viewer was posted, not that it has
    // opened.
    view.Post([&view, owner = RefElemento(owner), file, player] {
        DString untold;
        if (player == Player::Text)
            Ejecuta_Visor_Textos_Contenedor(file, untold);
        else if (view.Window().onVisualizaMedia)
            view.Window().onVisualizaMedia(owner, file);
    });
    return true;
}

bool Ejecuta_Visor_Fotos_Contenedor(TVisor_VarnoGPS& view, TElementoGPS* owner, const TStringNomFitx& file,
                                    DString& error) {
    // With reproductor_defecto set, a "jpg" goes to the desktop while a "vbmp" stays with the
    // window's viewer. If the window offers no viewer, both go to the desktop.
    const bool byDesktop =
        IsWebAddress(file.View()) || (Config->Video.reproductor_defecto && !file.es_extension("vbmp"));
    if (byDesktop || !view.Window().onVisualizaMedia) return Ejecuta_Archivo_Externo(file, error);
    view.Window().onVisualizaMedia(owner, file);
    return true;
}

bool Ejecuta_Visor_Textos_Contenedor(const TStringNomFitx& file, DString& error) {
    static bool showing = false;  // the next waypoint's page doesn't pile up on it
    if (!TFitxUtils::Verifica_Existencia_Archivo(file)) return NotFound(file, error);
    // A second page is refused without an error text, whereas a missing file is reported even
    // while a page is showing.
    if (showing) return false;
    const Meanwhile noOther(showing, true);
    return TForm_Test_vRTF().ShowPage(file, error);
}

bool HasOwnViewer(const TStringNomFitx& file) { return PlayerOf(file) != Player::Desktop; }

bool Ejecuta_Archivo_Externo(const TStringNomFitx& file, DString& error) {
    if (IsWebAddress(file.View())) return Mac_ExecuteTask("", file, false);
    std::error_code failed;
    TStringNomFitx onDisk = file;
    // A file that the disk doesn't have but our own file functions find lies in an archive, so a
    // temporary copy is opened in its place.
    if (!std::filesystem::exists(DiskPath(file), failed) && TFitxUtils::Verifica_Existencia_Archivo(file)) {
        onDisk = GestorArchivosTemporales.Nuevo(file);  // the desktop can't look into an archive
        if (!TFitxUtils::Copy(file, onDisk, error, true)) return false;
    }
    // Links are resolved first, so that IsProgram judges the target: a link "photo.jpg" to
    // "run.sh" is refused as a script. Folders and devices count as not found.
    const std::filesystem::path path = std::filesystem::canonical(DiskPath(onDisk), failed);
    if (failed || !std::filesystem::is_regular_file(path, failed)) return NotFound(file, error);
    if (IsProgram(path)) {
        // Names the file as it was attached, not the temporary copy or the link's target.
        error = WithName(PtrIdiomaDef->DudazUZI[21900], file.nom_fitx_ext());  // "%s is a program..."
        return false;
    }
    return Mac_ExecuteTask("", path.c_str(), false);
}

// Reads the variant whose name carries an underscore and the short name of the current language.
// If it can't be opened, `text` keeps what it held.
void GetTextFile(const TStringNomFitx& file, DString& text) {
    TStringNomFitx translated = file;
    translated.StrcatNom(DString("_") << TIdiomaDef::NomCurtIdioma2());
    if (TFicheroZKV input; input.Abre(translated, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text))
        input.Lee_Todo_Str(text);
}
