#pragma once
#include <memory>

#include "elements/attachments/TExtensionGPXcont.h"
#include "elements/attachments/TFitxCont.h"

class TFicheroZKV;

// A warning that is due at some distance from a waypoint of the guidance.
struct TAvisoProximidad {
    float distancia = 0;     // metres
    bool indicador = false;  // handed back when it is reached

    void setAviso(float metres, bool flag) { distancia = metres, indicador = flag; }
};

bool IsNavigationSound(const TStringNomFitx& file);  // a word of a voice pack, which the program attaches

// What is attached to an element: files, proximity warnings and GPX extensions. The element owns it, and
// makes it when the first one comes (CreateContenedor).
//
// Searches answer null or an empty name when nothing fits. Extensions of file names match in any letter case;
// lists of them are joined by ";", and their order counts before that of the files.
class TContenedor : public TElementoGPS {
public:
    explicit TContenedor(TElementoGPS* owner);
    ~TContenedor() override;
    TContenedor& operator=(const TContenedor& other);  // all but the owner and `ya_ejecutado`

    VectorP<TFitxCont> fitxers{1, 4};
    VectorS<TAvisoProximidad> avisos{3, 3};                   // the farthest first
    std::unique_ptr<VectorP<TExtensionGPXcont>> extensiones;  // null until the first one comes
    DString nombre_principal;   // the name that an extension gives to the waypoint
    bool ya_ejecutado = false;  // its files were shown or played when the user came near

    // ---- Files
    TFitxCont* Anyade_Archivo(const TStringNomFitx& name, const char* comment, ETiposFitxCont kind);
    bool Elimina_Tipo(ETiposFitxCont kind);  // false: there was none
    void SmellFile();                        // finds the kinds that aren't known yet
    // Looks for a file that isn't where it was: beside the owner's file, then among the symbols.
    void VerificaPathSymbols(TStringNomFitx& path);

    TFitxCont* F_Busca_Fichero(const TStringNomFitx& name);
    TFitxCont* F_Busca_Extension(const char* extensions);
    TFitxCont* F_Busca_Foto();
    // By the stored kind, else by the extension. `proximity`: for an alarm, which plays them only once.
    TFitxCont* F_Busca_Tipo(ETiposFitxCont kind, bool proximity);
    TFitxCont* F_Busca_Unico_Para_Play();  // the only file that is no logo
    TStringNomFitx Busca_Extension(const char* extensions);
    TStringNomFitx Busca(EAccionesFitxCont action);
    TStringNomFitx Busca_Tipo(ETiposFitxCont kind);
    bool Hay_Tipo_Diferente_Para_Play(ETiposFitxCont kind) const;  // neither of that kind nor the small logo

    DString Descripcion() const;  // "a.jpg, b.wav"
    DString ComentarioF() const;  // the first comment
    DString Comentario() const;   // ... or else the description

    // ---- Warnings; those that were reached are used up
    // True: one is due, and `distance` becomes its own. A negative speed is unknown.
    bool Avisar_Proximidad(float& distance, bool& told, float speed);
    bool Avisar_Proximidad(float distance);

    // ---- Lines of waypoint and track files. `written` is the file that they go into.
    void Guarda_WPT(TFicheroZKV& file);  // with the extensions
    // These append. `capital`: of the waypoint of a track point. `first`: a file from elsewhere, or null.
    void Guarda_TRK(DString& out, bool capital, const TStringNomFitx& written, const TFitxCont* first) const;
    void Guarda_IGC(DString& out, bool capital, const TStringNomFitx& written, const TFitxCont* first) const;
    bool LeeStr(const DString& record);                // always true
    bool Lee_Linea_WPT_TRK_IGC(const DString& line);   // false: it is no attachment's line
    bool Lee_Linea_WPT_Ozi(VectorS<DString>& fields);  // true: it holds a file now

    // ---- GPX extensions. `icon` gets the symbol that the extension names, if it does.
    bool Anyade_Extension_GPX(TItemXML& item, long long startPos, long long endPos, bool& added,
                              DString& icon);
    bool Lee_Extension_Fitx(TFicheroZKV& file, DString& error, DString& icon);  // right behind the line "e"
    void CargaItemCp_GPX();                                                     // gives each its `item`
    // A field "EXT/a/b", out of `item` or, when that is null, out of the kept extensions.
    bool Retorna_Val_Campo_Global_ext(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p,
                                      TItemXML* item);
    TExtensionGPXcont* Busca_ExtGPXtag(const char* tag);
    const char* GetExtensionsGPX();  // "a;b;", valid until the next call; null without extensions

    void Nom__Elemento(DString& text) override;  // the logo's comment
    bool GravaStream(TFicheroStreamElementoGPS& s) override;
    bool LeeStream(TFicheroStreamElementoGPS& s) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo, TValCampo&, TParamsRetValCampo&) override { return false; }
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;  // the logo
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    void Lista_Todos_Archivos(VectorS<TStringNomFitx>& main, VectorS<TStringNomFitx>& attached) override;
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;
    bool Saca_Hijo(TElementoGPS& child) override;
    size_t MemoriaUsada() override;
    void SetPadre(TElementoGPS* owner) override;  // of the files, too

private:
    void AddExtension(const TItemXML& item, long long begin, long long end);
    bool FindAgain(TStringNomFitx& path);  // VerificaPathSymbols; false: there is no such file
    bool WriteBinary(TFicheroStreamElementoGPS& s);
    bool ReadBinary(TFicheroStreamElementoGPS& s);

    DString lista_extensiones;
};

// Append one line with its prefix, after a line end unless `out` is empty.
void FormatStr_TRK(DString& out, const DString& record, bool capital);
void FormatStr_IGC(DString& out, const DString& record, bool capital);

// The name under which a binary container keeps an attached file: pictures but JPEG as "vbmp", pages as
// "txt".
DString StoredAttachmentName(const TStringNomFitx& path);
