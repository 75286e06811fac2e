#include "base/TStringNomFitx.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>

#include "base/System.h"

namespace {

constexpr const char* MACRO_PROGRAMA = "$(VarnoGPSApp)";

struct TCarpetas {
    DString programa, datos, appdata, docs, cache, temp;
    DString paquete;  // holds the data folder, and moves with it
};
__attribute__((init_priority(200))) TCarpetas carpetas;

bool Es_Separador(char c) { return c == '/' || c == '\\'; }

// Where the file part begins
int Ini_Nombre(const CDString& n) {
    int i = n.strlen();
    while (i > 0 && !Es_Separador(n[i - 1])) --i;
    return i;
}

// Where the extension's dot stands, -1 without extension. A name that begins with its only dot has none.
int Pos_Punto(const CDString& n) {
    const int ini = Ini_Nombre(n);
    for (int i = n.strlen() - 1; i > ini; --i)
        if (n[i] == '.') return i;
    return -1;
}

DString Sin_Final(const CDString& dir) {
    const int n = dir.strlen();
    return n > 0 && Es_Separador(dir[n - 1]) ? dir.SubString(0, n - 1) : DString(dir);
}

// The folder, one "/", the name; the bare name without a folder.
DString Junta(const char* dir, const char* nombre) {
    DString r(dir ? dir : "");
    if (!nombre) nombre = "";
    if (r.strlen() > 0) {
        if (!Es_Separador(r[r.strlen() - 1])) r << '/';
        while (Es_Separador(*nombre)) ++nombre;
    }
    return r << nombre;
}

DString Con_Barras(const char* t) {
    DString r(t);
    r.Sustituye('\\', '/');
    return r;
}

}  // namespace

void TStringNomFitx::Set_Carpetas(const char* programa, const char* datos, const char* appdata,
                                  const char* docs, const char* cache, const char* temp) {
    const auto limpia = [](const char* t) { return Sin_Final(DString(t)); };
    carpetas = {
        limpia(programa), limpia(datos), limpia(appdata), limpia(docs), limpia(cache), limpia(temp), {}};
    carpetas.paquete = TStringNomFitx(carpetas.datos).npath();
}

DString TStringNomFitx::Ret_Path_Exe() { return carpetas.datos; }
DString TStringNomFitx::Ret_Path_AppData() { return carpetas.appdata; }
DString TStringNomFitx::Ret_Path_AppMain() { return carpetas.paquete; }
DString TStringNomFitx::Ret_Path_Cache() { return carpetas.cache; }

bool TStringNomFitx::GetMyDocsPath(DString& carpeta, DString& nombre) {
    nombre = "Docs";
    if (carpetas.docs.strlen() > 0)
        carpeta = carpetas.docs;
    else
        Mac_GetPathDocs(carpeta);
    return carpeta.strlen() > 0;
}

bool TStringNomFitx::Igual(const char* n) const {
    const DString otro = Sin_Final(DString(n));
    const DString este = Sin_Final(*this);
    return este.strlen() == otro.strlen() && Dstrcmpi(este, otro) == 0;
}

TStringNomFitx& TStringNomFitx::operator<<(char c) {
    const int n = strlen();
    if (c != '/' || n == 0 || !Es_Separador(Caracter(n - 1))) Texto() << c;
    return *this;
}

TStringNomFitx& TStringNomFitx::operator<<(const char* t) {
    if (t && *t) Texto() = Junta(c_str(), t);
    return *this;
}

DString TStringNomFitx::npath() const { return SubString(0, std::max(0, Ini_Nombre(*this) - 1)); }
TStringNomFitx TStringNomFitx::Obten_Carpeta() const { return SubString(0, Ini_Nombre(*this)); }
DString TStringNomFitx::nom_fitx_ext() const { return SubString(Ini_Nombre(*this)); }

int TStringNomFitx::Obten_Num_Carpetas() const {
    int n = 0;
    const int fin = Ini_Nombre(*this);
    for (int i = 1; i < fin; ++i) n += Es_Separador(Caracter(i)) && !Es_Separador(Caracter(i - 1));
    return n;
}

DString TStringNomFitx::nom_fitx_sinext() const {
    const int punto = Pos_Punto(*this);
    return SubString(Ini_Nombre(*this), punto < 0 ? strlen() : punto);
}

DString TStringNomFitx::extension() const {
    const int punto = Pos_Punto(*this);
    return punto < 0 ? DString() : SubString(punto + 1);
}

bool TStringNomFitx::es_extension(const char* e) const { return Dstrcmpi(extension(), e) == 0; }

TStringNomFitx TStringNomFitx::MainFile() const {
    const int n = strchr('!');
    return n < 0 ? *this : TStringNomFitx(SubString(0, n));
}

void TStringNomFitx::Separa_Path_Fitx(DString& carpeta, DString& nombre) const {
    const TStringNomFitx yo = *this;  // either may be this text
    carpeta = yo.npath();
    nombre = yo.nom_fitx_ext();
}

bool TStringNomFitx::Separa_Carpeta_Padre_y_Esta(TStringNomFitx& padre, DString& esta) const {
    if (strlen() == 0) return false;
    const TStringNomFitx yo = Sin_Final(*this);
    padre = yo.Obten_Carpeta();
    esta = yo.nom_fitx_ext();
    return true;
}

void TStringNomFitx::Cambia_Ext(const char* e) {
    const DString nueva(e);
    Elimina_Ultima_Extension();
    if (nueva.strlen() == 0) return;
    if (nueva[0] != '.') Texto() << '.';
    Texto() << nueva;
}

void TStringNomFitx::Anyade_Ext_sinohay(const char* e) {
    if (Pos_Punto(*this) < 0) Cambia_Ext(e);
}

void TStringNomFitx::Elimina_Ultima_Extension() {
    const int punto = Pos_Punto(*this);
    if (punto >= 0) Texto() = SubString(0, punto);
}

void TStringNomFitx::StrcatNom(const char* t) {
    const int punto = Pos_Punto(*this);
    Inserta(t, punto < 0 ? strlen() : punto);
}

void TStringNomFitx::Set_nom_fitx_ext(const char* n) {
    DString r = Obten_Carpeta();
    Texto() = r << n;
}

void TStringNomFitx::Set_nom_fitx_sinext(const char* n) {
    const int punto = Pos_Punto(*this);
    DString r = Obten_Carpeta();
    r << n;
    if (punto >= 0) r << SubString(punto);
    Texto() = r;
}

void TStringNomFitx::Set_Path(const char* carpeta) { Texto() = Junta(carpeta, nom_fitx_ext()); }
void TStringNomFitx::Set_Path_y_Fitx(const char* carpeta, const char* nombre) {
    Texto() = Junta(carpeta, nombre);
}

void TStringNomFitx::Anyade_dir_sinotiene(const char* carpeta) {
    if (Ini_Nombre(*this) == 0) Set_Path(carpeta);
}

TStringNomFitx& TStringNomFitx::cd(const char* carpeta, bool conserva) {
    const TStringNomFitx pasos = Con_Barras(carpeta);
    const DString nombre = conserva ? nom_fitx_ext() : DString();
    DString r = Con_Barras(conserva ? Obten_Carpeta().c_str() : c_str());
    if (pasos[0] == '/' || pasos.Path_Absoluto()) r = "";
    if (pasos[0] == '/') r = "/";

    // `r` keeps its final "/"
    if (r.strlen() > 0 && r[r.strlen() - 1] != '/') r << '/';
    VectorS<DString> niveles;
    pasos.Separa_En_Palabras("/", niveles);
    for (int i = 0; i < niveles.Numero(); ++i) {
        const DString& nivel = niveles[i];
        if (nivel == ".") continue;
        const TStringNomFitx aqui = Sin_Final(r);
        const bool raiz = r == "/" || (aqui.strlen() > 0 && aqui[aqui.strlen() - 1] == ':');  // "FTP1:/"
        if (nivel != ".." || aqui.strlen() == 0 || aqui.nom_fitx_ext() == "..") {
            if (nivel != ".." || !raiz) r << nivel << '/';
        } else if (!raiz) {
            r = aqui.Obten_Carpeta();
        }
    }
    Texto() = conserva ? r << nombre : r.strlen() > 1 ? Sin_Final(r) : r;
    return *this;
}

void TStringNomFitx::Set_Path_del_Fitx(const TStringNomFitx& otro) {
    if (Path_Absoluto()) return;
    const TStringNomFitx yo = *this;
    DString carpeta = otro.Obten_Carpeta();
    Texto() = carpeta << yo.nom_fitx_ext();
    cd(yo.npath());
}

bool TStringNomFitx::Set_Path_Exe() {
    if (carpetas.datos.strlen() == 0) return false;
    Set_Path(carpetas.datos);
    return true;
}

bool TStringNomFitx::Set_Path_ExeF() {
    if (carpetas.programa.strlen() == 0) return false;
    Set_Path(carpetas.programa);
    return true;
}

bool TStringNomFitx::Set_Path_ExeD(const char* sub) {
    const DString nombre(sub);
    if (!Set_Path_Exe()) return false;
    cd(nombre);
    return true;
}

void TStringNomFitx::Set_Path_AppData() {
    if (carpetas.appdata.strlen() > 0)
        Set_Path(carpetas.appdata);
    else
        Set_Path_Exe();
}

void TStringNomFitx::Set_Path_Exe_o_AppData() { Set_Path_AppData(); }

void TStringNomFitx::Set_Path_Temp() {
    if (carpetas.temp.strlen() > 0) return Set_Path(carpetas.temp);
    Set_Path_AppData();
    cd("temp");
}

bool TStringNomFitx::SetTempFile() {
    DString azar;
    TStringNomFitx nuevo;
    do {
        azar.RandomText(10);
        nuevo = azar;
        nuevo.Set_Path_Temp();
        if (!nuevo.Path_Absoluto()) return false;
    } while (access(nuevo.c_str(), F_OK) == 0);
    std::error_code fallo;
    std::filesystem::create_directories(nuevo.npath().c_str(), fallo);
    if (!nuevo.Verifica_Existencia_Carpeta(true)) return false;
    *this = nuevo;
    return true;
}

bool TStringNomFitx::SetTempPath() {
    if (!SetTempFile()) return false;
    Texto() << '/';
    return true;
}

bool TStringNomFitx::Path_Absoluto() const {
    return strlen() > 1 && (Caracter(0) == '$' || Caracter(0) == '/' || strchr(':') >= 0);
}

bool TStringNomFitx::Quita_Path_ifposible(const TStringNomFitx& ref) {
    if (!Path_Absoluto() || !ref.Path_Absoluto()) return false;
    const DString carpeta = ref.Obten_Carpeta();
    if (carpeta.strlen() == 0 || strncmp(carpeta) != 0) return false;
    Texto() = SubString(carpeta.strlen());
    return true;
}

bool TStringNomFitx::Resta_Path(const char* carpeta) {
    int n;
    if (!TStringNomFitx(carpeta).Es_Archivo_Hijo(c_str(), n)) return false;
    Texto() = SubString(n + 1);
    return true;
}

bool TStringNomFitx::Es_Archivo_Hijo(const char* nombre, int& len) const {
    if (strlen() == 0 || !nombre) return false;
    const DString carpeta = Sin_Final(*this);
    const int n = carpeta.strlen();
    if (static_cast<int>(std::strlen(nombre)) <= n || !Es_Separador(nombre[n])) return false;
    if (Dstrcmpi(carpeta, DString(nombre, n)) != 0) return false;
    len = n;
    return true;
}

void TStringNomFitx::Set_Final_Slash() {
    // An empty name stays empty: "/" would be the root of the disc.
    if (strlen() > 0 && !Es_Separador(Caracter(strlen() - 1))) Texto() << '/';
}

void TStringNomFitx::Arregla_dir_carac() { Sustituye('\\', '/'); }

void TStringNomFitx::Filtra_Path_Special_Chars(int) {
    DString r;
    for (int i = 0; i < strlen(); ++i) {
        const char c = Caracter(i);
        const bool unidad = c == ':' && Es_Separador(Caracter(i + 1));  // "C:/", "FTP1:/"
        if (unidad || (static_cast<unsigned char>(c) >= 32 && !std::strchr("*?\"<>|:", c))) r << c;
    }
    Texto() = r;
}

bool TStringNomFitx::TieneHotkeys() const { return strchr('*') >= 0 || strchr('?') >= 0; }

void TStringNomFitx::CodificaNomFitx() {
    if (carpetas.paquete.strlen() > 0) Sustituye(carpetas.paquete.c_str(), MACRO_PROGRAMA);
}

void TStringNomFitx::DescodificaNomFitx() {
    if (carpetas.paquete.strlen() > 0) Sustituye(MACRO_PROGRAMA, carpetas.paquete.c_str());
}

void TStringNomFitx::Codifica_file_url() {
    const DString nombre = Con_Barras(c_str());
    Texto() = "file:///";
    Texto() << nombre.c_str() + (nombre[0] == '/');
}

void TStringNomFitx::Descodifica_file_url() {
    if (strncmp("file:///") != 0) return;
    const DString nombre = SubString(8);
    const bool de_raiz = nombre[0] != '/' && nombre[1] != ':';  // not "C:/..."
    Texto() = de_raiz ? "/" : "";
    Texto() << nombre;
}

DString TStringNomFitx::Obten_Unidad() const {
    const bool suelta = strchr('/') < 0 && strchr('\\') < 0;
    return suelta ? DString(*this) : Volumen_de_Path(Con_Barras(c_str()));
}

DString TStringNomFitx::Obten_Unidad_Formateada(bool ftp) const {
    return ftp ? DString(*this) : DString(Raiz_Volumen(Obten_Unidad()));
}

void TStringNomFitx::Set_Path_Volume(const char* volumen) {
    const TStringNomFitx raiz = Raiz_Volumen(volumen);
    const DString resto = strlen() == 0 || Caracter(0) == '/' || Path_Absoluto() ? DString() : DString(*this);
    Texto() = raiz;
    if (resto.strlen() == 0) return;
    *this << resto;
    Set_Final_Slash();
}

bool TStringNomFitx::Verifica_Existencia_Carpeta(bool solo_carpeta) const {
    const DString carpeta = solo_carpeta ? DString(Obten_Carpeta()) : DString(*this);
    struct stat datos;
    return carpeta.strlen() > 0 && stat(carpeta, &datos) == 0 && S_ISDIR(datos.st_mode);
}

void TStringNomFitx::Quita_Solo_Lectura() const {
    struct stat datos;
    if (stat(c_str(), &datos) == 0) chmod(c_str(), (datos.st_mode & 07777) | S_IWUSR);
}

TStringNomFitxDel::~TStringNomFitxDel() {
    if (borrar && strlen() > 0) unlink(c_str());
}

bool MismoPath(const TStringNomFitx& a, const TStringNomFitx& b) {
    return TStringNomFitx(a.npath()) == TStringNomFitx(b.npath());
}
