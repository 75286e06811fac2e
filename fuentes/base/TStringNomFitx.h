#pragma once
#include <concepts>

#include "base/DString.h"
#include "base/Vectors.h"

// The name of a file or folder, with what one does to names: take them apart, move
// them to another folder, make them relative.
//
// Both "/" and "\" separate parts. A part that is absent is an empty text. Two names
// are equal in any letter case, one trailing "/" ignored; their order is that of the
// text. `<<` joins parts with one "/" between; a plain suffix goes on with
// `nom.Texto() << ".x"`. Numbers are plain, and so is all that follows them in the chain.
//
// The program-wide folders are set once at start (`SetFolders`).

class TMonitorProc;

enum FileCheckAction { FCA_Compute, FCA_Add, FCA_Check };

class TStringNomFitx : public DString {
public:
    using DString::DString;
    using DString::operator=;
    using DString::operator<<;
    TStringNomFitx() = default;
    TStringNomFitx(const CDString& t) : DString(t) {}

    bool operator==(const TStringNomFitx& n) const { return Equals(n.c_str()); }
    bool operator==(const CDString& n) const { return Equals(n.c_str()); }
    bool operator==(const char* n) const { return Equals(n); }

    TStringNomFitx& operator<<(char c);  // a "/" is never doubled
    TStringNomFitx& operator<<(const char* t);
    TStringNomFitx& operator<<(const CDString& t) { return *this << t.c_str(); }
    DString& Texto() { return *this; }

    // The folders without or with a final "/"; an empty one is not set. `program` holds
    // the program's file, `data` the read-only resources.
    static void SetFolders(const char* program, const char* data, const char* appdata, const char* docs,
                           const char* cache, const char* temp);
    static DString Ret_Path_Exe();  // the data folder
    static DString Ret_Path_AppData();
    static DString Ret_Path_AppMain();  // the program's folder
    static DString GetCachePath();
    static bool GetMyDocsPath(DString& folder, DString& name);

    // Parts of the name
    DString npath() const;                 // the folder without its final "/"
    TStringNomFitx Obten_Carpeta() const;  // ... with it
    int Obten_Num_Carpetas() const;        // its levels
    DString nom_fitx_ext() const;
    DString nom_fitx_sinext() const;
    DString extension() const;  // without the dot
    bool es_extension(const char* e) const;
    TStringNomFitx MainFile() const;  // "a.zip" of "a.zip!b.txt"
    void Separa_Path_Fitx(DString& folder, DString& name) const;
    // of a folder; the parent with "/"
    bool Separa_Carpeta_Padre_y_Esta(TStringNomFitx& parent, DString& last) const;

    // Another name or extension
    void Cambia_Ext(const char* e);  // "" removes it
    void Anyade_Ext_sinohay(const char* e);
    void Elimina_Ultima_Extension();
    void StrcatNom(const char* t);  // in front of the extension
    void Set_nom_fitx_ext(const char* n);
    void Set_nom_fitx_sinext(const char* n);

    // Another folder
    void Set_Path(const char* folder);  // "" leaves the bare name
    void Set_Path_y_Fitx(const char* folder, const char* name);
    void Anyade_dir_sinotiene(const char* folder);
    // like a shell; false: the whole name is the folder
    TStringNomFitx& cd(const char* folder, bool keep = true);
    void Set_Path_del_Fitx(const TStringNomFitx& other);  // a relative name goes below the other's folder
    bool Set_Path_Exe();                                  // into the data folder; false while it isn't set
    bool Set_Path_ExeF();                                 // into the program's folder
    bool Set_Path_ExeD(const char* sub);                  // into a folder of the data folder
    void Set_Path_AppData();                              // an empty name gives the folder
    void Set_Path_Exe_o_AppData();
    void Set_Path_Temp();
    bool SetTempFile();  // a new name in the temporary folder
    bool SetTempPath();  // a new folder's name there, not yet created

    // Relative and absolute
    bool Path_Absoluto() const;
    bool Quita_Path_ifposible(const TStringNomFitx& ref);  // relative to the folder of `ref`, when below it
    bool Resta_Path(const char* folder);                   // the same for a folder, in any letter case
    // `name` lies in this folder, whose length is `len`
    bool Es_Archivo_Hijo(const char* name, int& len) const;

    // Characters
    void Set_Final_Slash();
    void Arregla_dir_carac();                      // "\" -> "/"
    void Filtra_Path_Special_Chars(int mode = 2);  // drops what no file name may hold
    bool TieneHotkeys() const;                     // holds "*" or "?"
    void CodificaNomFitx();  // program folder -> "$(VarnoGPSApp)", for files that may move
    void DescodificaNomFitx();
    void Codifica_file_url();  // "file:///" in front
    void Descodifica_file_url();

    // Volumes: "/Volumes/NAME/..." or where the system mounts them
    DString Obten_Unidad() const;
    DString Obten_Unidad_Formateada(bool ftp) const;  // the volume's root folder; true: the name itself
    void Set_Path_Volume(const char* volume);  // a relative former name is kept below the volume's root

    // The file itself
    bool Verifica_Existencia_Carpeta(bool onlyFolder = false) const;  // true: asks for the folder part only
    void Quita_Solo_Lectura() const;
    bool Es_CDROM() const { return false; }
    // Checksum of the bytes from `from` to `end` (negative: the end), computed, appended to
    // the file, or checked against its last bytes. False: no such file, too short, or no match.
    bool FileCrc32(unsigned& crc, FileCheckAction action = FCA_Compute, TMonitorProc* m = nullptr,
                   long long from = 0,
                   long long end = -1) const;  // in files/
    bool FileMd5(DString& md5, const char* prefix = "", FileCheckAction action = FCA_Compute,
                 long long from = 0,
                 long long end = -1) const;  // in files/

private:
    bool Equals(const char* n) const;
};

// A file that lives as long as its name, unless `borrar` is cleared.
struct TStringNomFitxDel : TStringNomFitx {
    using TStringNomFitx::TStringNomFitx;
    using TStringNomFitx::operator=;
    bool borrar = true;

    TStringNomFitxDel() = default;
    TStringNomFitxDel(const TStringNomFitxDel&) = delete;
    TStringNomFitxDel& operator=(const TStringNomFitxDel&) = delete;
    ~TStringNomFitxDel();
};

bool MismoPath(const TStringNomFitx& a, const TStringNomFitx& b);  // both in the same folder

// Takes the first object of that file name out of the list; null when there is none.
// An object either is a file name or has one as `nom_fitx`.
template <class T>
T* Extract_ElemNom_VectorP(VectorP<T>& v, const TStringNomFitx& name) {
    for (int i = 0; i < v.Numero(); ++i) {
        if (!v.Existe(i)) continue;
        const TStringNomFitx* other;
        if constexpr (std::derived_from<T, TStringNomFitx>)
            other = &v[i];
        else
            other = &v[i].nom_fitx;
        if (*other == name) return v.Eliminado_Objeto(i);
    }
    return nullptr;
}
