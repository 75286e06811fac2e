#pragma once

class DString;
class TContenedor;
class TElementoGPS;
class TStringNomFitx;
class TVisor_VarnoGPS;

// Shows and plays the files that are attached to elements. Main thread only.
//
// Sounds, pictures and pages have the program's own player and viewers. Other files go to the desktop, but
// only when the user asks for them himself, and never one that would run as a program.

// Why they are run. All but the user's own request heed the settings for each kind, and don't wait for him.
enum RunMode : int {
    RUN_Proximity = 2,  // once for each container
    RUN_Asked = 5,
    RUN_Clicked = 7,
    RUN_Animation = 9,
    RUN_Alarm = 11,  // sounds are as loud as alarms
};

// Which of them, beside the index of one. The unasked file is the setting "AlarmWithoutAsk".
enum RunFiles : int {
    FILES_All = -1,
    FILES_WithoutSounds = -2,
    FILES_OnlyUnasked = -3,
    FILES_ButUnasked = -4
};

// False: none ran; `error` may tell why.
bool Ejecuta_Contenedor(TVisor_VarnoGPS& view, TContenedor& attached, RunMode mode, DString& error,
                        int which = FILES_All);
bool Ejecuta_Adjunto(TVisor_VarnoGPS& view, TElementoGPS* owner, const TStringNomFitx& file, RunMode mode,
                     DString& error);

// `owner`: the photo, or the element that the file is attached to; may be null.
bool Ejecuta_Visor_Fotos_Contenedor(TVisor_VarnoGPS& view, TElementoGPS* owner, const TStringNomFitx& file,
                                    DString& error);
bool Ejecuta_Visor_Textos_Contenedor(const TStringNomFitx& file, DString& error);  // modal
bool HasOwnViewer(const TStringNomFitx& file);                                     // or player
bool Ejecuta_Archivo_Externo(const TStringNomFitx& file, DString& error);  // for the user's own request

// Reads "notes_en.txt" for "notes.txt". Without such a file the text stays as it is.
void GetTextFile(const TStringNomFitx& file, DString& text);
