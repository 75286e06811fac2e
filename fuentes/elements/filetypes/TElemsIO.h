#pragma once
#include <functional>

#include "base/MessageBoxCodes.h"
#include "elements/filetypes/FileTypes.h"

class TCampos;
class TElementoGPS;
class TFileThumbPaint;
class TMonitorProc;
class TProyeccion;
struct TRectCoord;

// A file to be copied, and the folder that it goes to.
struct TStringNomFitxEnviar : TStringNomFitx {
    using TStringNomFitx::TStringNomFitx;
    using TStringNomFitx::operator=;
    DString destino;
};

// Files to be copied to a device or folder.
struct TDatosCopyToDevice {
    VectorS<TStringNomFitxEnviar> files{3, 3};
    VectorS<TStringNomFitxEnviar> attachments{3, 3};  // belong with them; copied when the user agrees
    int hechos = 0;                                   // of `files`: copied, or there already
    bool overwrite = true;                            // else what is there already stays
};

// Among the options of saving: the user chose the file, and agreed that what is there goes.
inline constexpr const char* kFileWasChosen = " /chosen";

// Reads and writes elements with the user in the loop, and shows what there is to say about it.
//
// Flags of message boxes: 16 an error, 64 information, 4 yes/no, 3 yes/no/cancel, 33 OK/cancel, 35
// yes/no/cancel with a question mark. Answers: 1 OK, 2 cancel, 6 yes, 7 no. An error text that begins with
// "@" is a note: it is shown after a success.
//
// Files are read and written by a worker while the main thread shows a wait window. All else belongs to the
// main thread. Options for readers and writers are slash words, or null.
class TElemsIO {
public:
    using FuncMessageBox = std::function<int(const char* text, const char* title, int flags)>;

    // While one lives, its thread shows no message, and cancels all that it would ask.
    class Unattended {
    public:
        Unattended() { depth_++; }
        ~Unattended() { depth_--; }
        static bool Now() { return depth_ > 0; }

    private:
        static inline thread_local int depth_ = 0;
    };

    // Messages
    void SetCallbackMessageBox(FuncMessageBox f) { message_ = std::move(f); }  // who shows them; empty: wx
    int MessageBoxIO(const char* text, const char* title, int flags);
    void MessageBoxIO2(bool ok, const DString& error);
    void MessageBoxIO_Warning(const char* text, const char* title);

    // Questions. The answer of the first one is 1 or 6 to save, 2 or 7 not to.
    int Pregunta_Guardar_Cambios(const TStringNomFitx& name, bool withNo);
    // Asks for another name, and for the projection when that format needs one. `title` may be null.
    bool Pregunta_Guardar_Como(TElementoGPS& e, TStringNomFitx& old, TStringNomFitx& fresh, ETipoArchivo type,
                               const char* title, ESubtipoArchivo& subtype);
    static ETipoArchivo Tipo_Archivo_Elemento(TElementoGPS& e);         // of its file dialogs
    static void Titulo_Guardar(const TElementoGPS& e, DString& title);  // unchanged for most kinds

    // Saving; false: cancelled or failed, which the user has been told.
    bool Guarda_Elemento_Preguntando(TElementoGPS& e, bool = true);  // true too when he doesn't want to
    bool Guarda_Elemento(TElementoGPS& e);                           // asks for a name if it has none
    // Under a name that the user chooses, which it keeps unless the format can't hold all of it.
    bool Guarda_Elemento_Como(TElementoGPS& e, ETipoArchivo type = TA_None);
    bool Guarda_Elemento_Directo(const TStringNomFitx& name, TElementoGPS& e, const char* options = nullptr);
    bool Guarda_Elementos(VectorP<TElementoGPS>& list, bool oneByOne);  // one by one: up to a cancel
    // By `save`, which is one of the above. A file that can't be written doesn't stop the others: one message
    // at the end names each and tells why. A question that is cancelled does. Last come those that need
    // another name. Of several, one question offers to save each beside its file; true, too, when the user
    // leaves them as they are.
    bool SaveEach(VectorP<TElementoGPS>& list, const std::function<bool(TElementoGPS&)>& save);
    bool Guarda_Elementos_Dir(VectorP<TElementoGPS>& list, const char* options = nullptr);
    // One line for each point of a track or child of another element.
    bool Guarda_Elemento_CSV(const TStringNomFitx& name, TElementoGPS& e, const TCampos& fields);
    // The same with the columns that the user chooses, or unasked with the usual ones.
    bool ExportCsv(const TStringNomFitx& name, TElementoGPS& e, bool ask = true);
    // Tells which attached files stay behind in the old folder.
    void GestionAdjutosSaveAs(TElementoGPS& e, const TStringNomFitx& old, const TStringNomFitx& fresh);

    // Opening a file into an element. Names that begin with "ISTREAM:" are read from memory; such an element
    // asks for a name when it is saved. With a monitor the calling thread reads.
    bool Abre_Elemento(TElementoGPS& e, const TStringNomFitx& name, DString& error, bool inThread = true,
                       const char* options = nullptr, TMonitorProc* m = nullptr);
    bool Abre_Elemento_noTh(TElementoGPS& e, const TStringNomFitx& name, const char* options, DString& error,
                            TMonitorProc* m);
    bool Abre_Elemento_Msg(TElementoGPS& e, const TStringNomFitx& name, bool inThread = true,
                           const char* options = nullptr);  // shows the error
    bool Abre_Elemento_Preguntando(TElementoGPS& e, TFileThumbPaint* thumbnails = nullptr,
                                   bool* zoom = nullptr);

    // True even when some files couldn't be copied: see `hechos`.
    bool CopyFiles(TDatosCopyToDevice& data, const char* process, DString& error);

    // The windows for what an export needs; false: cancelled. Without them all fields are written, and the
    // projection stays as it is. `place` is where the data lie.
    static inline std::function<bool(TCampos& chosen, const TCampos& available)> ChooseFields;
    static inline std::function<bool(const TStringNomFitx& file, const TRectCoord& place, TProyeccion&,
                                     int& datum)>
        ChooseProjection;

    // Hears where a file or folder is that was saved under a chosen name and that nothing else tells of, such
    // as an export.
    static inline std::function<void(const TStringNomFitx&)> TellSaved;

private:
    bool TellFailure(const DString& error);  // or notes it for SaveEach; false

    FuncMessageBox message_;
};

extern TElemsIO ElemsIO;

DString FriendlyNameFitx(const TStringNomFitx& name);  // for the user
