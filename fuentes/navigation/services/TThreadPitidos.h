#pragma once
#include "base/TStringNomFitx.h"
#include "base/Vectors.h"

// Every alarm, click and voice goes through here, at the volume that the user chose for its kind.
//
// Files are WAV, MP3 or Ogg, also inside archives; a bare name is sought in "symbols/sounds". Nothing waits
// for a sound: it is queued for a few seconds, but a click that can't be played at once is dropped. Any
// thread.

enum TEnumTipoWav : int { WAV_General = 0, WAV_Click = 1, WAV_Voice = 2, WAV_Alarm = 3 };

enum VoiceNotice : int {
    NOTICE_PositionFound = 1,
    NOTICE_Connected = 2,
    NOTICE_Disconnected = 3,
    NOTICE_PositionLost = 4,
    NOTICE_Error = 5,
};

class TThreadPitidos {
public:
    // False: there is nothing that can be played. True too while all is muted.
    bool Ejecuta_WAV(const TStringNomFitx& file, TEnumTipoWav kind = WAV_General);
    bool Ejecuta_WAVs(const VectorS<TStringNomFitx>& files, TEnumTipoWav kind);  // whole, and in order
    void AvisoVoz(VoiceNotice notice);                                           // in the user's language

    static TStringNomFitx FindSound(const TStringNomFitx& file);  // its whole name; "": there is none

    static bool GetSoundMute();
    static void SetSoundMute(bool mute);
    static int GetSoundVolume();  // 0 to 100
    static void SetSoundVolume(int volume);
    static int GetVolumenTipo(TEnumTipoWav kind);
};

extern TThreadPitidos* const ThreadPitidos;
