/*
 * Finds a sound's file, reads it whole and hands the bytes to PlaySoundClips with a volume worked
 * out for its kind. Single sounds, lists and spoken notices meet in Play, which returns early
 * while muted and otherwise goes through ContentOf and FindSound. The object itself holds no data:
 * mute and volumes are read from Config at the moment of the call, so a change counts from the
 * next sound on.
 */
#include "navigation/services/TThreadPitidos.h"

#include "base/Sound.h"
#include "base/TRegistra.h"
#include "files/TFicheroZKV.h"
#include "files/folders/TFitxUtils.h"
#include "settings/TConfig.h"

namespace {

constexpr const char* kSoundsFolder = "symbols/sounds";
constexpr const char* kButtonSound = "soundButton.wav";  // too frequent for the log
// Indexed by VoiceNotice, whose values start at 1; the empty entry fills place 0, and the order
// must follow the enum.
constexpr const char* kNotices[] = {"", "posokgps", "conngps", "discgps", "noposgps", "errorgps"};
constexpr int kSpanish = 1, kCatalan = 8;
constexpr int kHardwareVolume = 33;
constexpr long long kLargestSound = 200 << 20;  // bytes

TThreadPitidos theOne;

std::string ContentOf(const TStringNomFitx& name) {
    const TStringNomFitx found = TThreadPitidos::FindSound(name);
    TFicheroZKV file;
    if (!found.strlen() || !file.Abre(found, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary) ||
        file.FileSize64() > kLargestSound)
        return {};
    std::string bytes(size_t(file.FileSize64()), '\0');
    return file.LeeTokenBin(bytes.data(), file.FileSize64()) ? bytes : std::string();
}

bool Play(const VectorS<TStringNomFitx>& files, TEnumTipoWav kind) {
    if (TThreadPitidos::GetSoundMute() || !files.Numero()) return true;
    std::vector<std::string> clips;
    // A file that is missing, unreadable or too large becomes an empty clip and keeps its place in
    // the list.
    for (const TStringNomFitx& file : files) clips.push_back(ContentOf(file));
    return PlaySoundClips(clips, TThreadPitidos::GetVolumenTipo(kind),
                          kind == WAV_Click ? WhenBusy::Drop : WhenBusy::Wait);
}

}  // namespace

TThreadPitidos* const ThreadPitidos = &theOne;

TStringNomFitx TThreadPitidos::FindSound(const TStringNomFitx& file) {
    if (!file.strlen()) return {};
    if (file.Path_Absoluto() && TFitxUtils::Verifica_Existencia_Archivo(file)) return file;
    TStringNomFitx own = TStringNomFitx::Ret_Path_Exe();
    // A full path that doesn't exist falls back to the file of the same name in the program's own
    // folder.
    own << kSoundsFolder << (file.Path_Absoluto() ? file.nom_fitx_ext() : file);
    return TFitxUtils::Verifica_Existencia_Archivo(own) ? own : TStringNomFitx();
}

bool TThreadPitidos::Ejecuta_WAV(const TStringNomFitx& file, TEnumTipoWav kind) {
    if (file.strstr(kButtonSound) < 0) RegistraComun(DString("*** Ejecuta_WAV ") << file.nom_fitx_ext());
    VectorS<TStringNomFitx> one;
    one.Anyade(file);
    return Play(one, kind);
}

bool TThreadPitidos::Ejecuta_WAVs(const VectorS<TStringNomFitx>& files, TEnumTipoWav kind) {
    RegistraComun("*** Ejecuta_WAVs (salen al reves):");
    for (const TStringNomFitx& file : files) RegistraComun(DString("  >>>>>>> ") << file.nom_fitx_ext());
    return Play(files, kind);
}

void TThreadPitidos::AvisoVoz(VoiceNotice notice) {
    const int language = Config->General.num_idioma;
    // The cast turns a negative notice into a huge number, so one comparison covers both ends of
    // the table.
    DString name = size_t(notice) < std::size(kNotices) ? kNotices[notice] : "";
    name << (language == kSpanish || language == kCatalan ? "_es.wav" : "_en.wav");
    // Asked first so that a notice without a recording leaves no line in the log.
    if (FindSound(name).strlen()) Ejecuta_WAV(name);
}

bool TThreadPitidos::GetSoundMute() { return Config->Vistas.Volumen_Mute; }

void TThreadPitidos::SetSoundMute(bool mute) { Config->Vistas.Volumen_Mute = mute; }

int TThreadPitidos::GetSoundVolume() {
    return Config->Vistas.Volumen_Hardware ? kHardwareVolume : int(Config->Vistas.Volumen);
}

void TThreadPitidos::SetSoundVolume(int volume) { Config->Vistas.Volumen = std::clamp(volume, 0, 100); }

int TThreadPitidos::GetVolumenTipo(TEnumTipoWav kind) {
    const auto& chosen = Config->Vistas;
    const int percent = kind == WAV_Click   ? int(chosen.Volumen_Clicks)
                        : kind == WAV_Voice ? int(chosen.Volumen_Voces)
                        : kind == WAV_Alarm ? int(chosen.Volumen_Alarmas)
                                            : 100;
    // Volumen 50 with 75 percent for voices gives 3750 / 100, returned as 37.
    return chosen.Volumen * percent / 100;
}
