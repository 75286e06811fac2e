#pragma once
#include <atomic>
#include <cstdint>
#include <string_view>

#include "base/DString.h"
#include "base/TStringNomFitx.h"
#include "base/Vectors.h"
#include "elements/ElementParams.h"
#include "elements/TTipoObjetoGPS.h"

class IDC;
class GroundHeights;
class TAltServer;
class TCampos;
class TContenedor;
class TDibIG;
class TDibIGyMask;
class TFicheroStreamElementoGPS;
class TMonitorProc;
class TProyeccion;
class TstringConfig;
class TstringConfigRtng;
class TTempsUTC;
class TValCampo;
class TVectorComandas;
struct TColorIG;
struct TDifTemps;
struct TParamsRetValCampo;
struct TParamsSubTDib;
struct TRectCoord;
struct TRectCoordProy;
struct TRectIG;
struct vector2D;
enum TEnumCampo : int;
enum TEnumTipoMagnitudes : int;

// Any piece of GPS data: track, waypoint, route, map, photo, folder, device ...
//
// The data tree, lists, property sheets, map view, menus and the file layer treat all data through these
// operations. A kind of element overrides what it supports; the defaults refuse, do nothing, or ask the
// parent.
//
// An element doesn't own its children through `padre`: each container owns its own list, and its children's
// `padre` points to it. A destroyed element tells `padre` (Destroying), so a container that clears itself
// first clears its children's `padre`.
//
// The tree belongs to the main thread. Who reads or changes an element that other threads use holds a
// TThreadBlockElem.
//
// Track points are elements too, by the million: nothing is to be added to the members here. An element can
// be moved, into a list's growing block for example; the one left behind has no parent. It can't be copied:
// each kind copies its own members.
class TElementoGPS {
public:
    // Any thread may change it while others read it: a script saves on its own thread, the menus look
    // meanwhile.
    class TSharedFlag {
    public:
        TSharedFlag(bool is = false) : is_(is) {}
        TSharedFlag(const TSharedFlag& other) : is_(bool(other)) {}
        TSharedFlag& operator=(const TSharedFlag& other) { return *this = bool(other); }
        TSharedFlag& operator=(bool is) { return is_.store(is, std::memory_order_relaxed), *this; }
        operator bool() const { return is_.load(std::memory_order_relaxed); }

    private:
        std::atomic<bool> is_;
    };

    // Each byte is written on its own: the counts of blocks from any thread, the others from the main one.
    struct TBits {
        uint8_t autoguardar : 1;   // saved without asking
        uint8_t visible : 1;       // loaded and shown
        uint8_t expandido : 1;     // its children are listed in the data tree at once
        uint8_t solo_lectura : 1;  // with all that lies below it
        uint8_t marcado : 1;       // a short-lived mark
        uint8_t protegido : 1;     // may not be copied or renamed
        uint8_t tipo;              // TTipoObjetoGPS
        uint8_t nblw : 4;          // write and read blocks held on it, 15 for more: see TThreadBlockElem
        uint8_t nblr : 4;
        uint8_t : 0;
        uint8_t save_prohibido : 1;  // its file may not be saved, copied, renamed or deleted
        uint8_t isLinked : 1;        // somebody keeps a pointer to it: see ElementLinks.h
        TSharedFlag nuevo;           // has no file in its own format yet: saving asks for a name
        TSharedFlag modificado;      // since it was loaded or saved
    };

    TStringNomFitx nombre;  // of a file: the full path
    TBits bits{};
    TElementoGPS* padre = nullptr;

    struct TParamsClonate {
        TTipoObjetoGPS tipo;    // of `destino`
        TElementoGPS* destino;  // becomes a copy
        bool all = false;       // it is an element in use, not a new one
    };

    TElementoGPS(TTipoObjetoGPS tipo, TElementoGPS* padre);
    TElementoGPS(const TElementoGPS&) = delete;
    TElementoGPS& operator=(const TElementoGPS&) = delete;
    TElementoGPS(TElementoGPS&& otro) noexcept;
    TElementoGPS& operator=(TElementoGPS&& otro) noexcept;

    virtual ~TElementoGPS();
    virtual void PreDelete();  // before it goes to the deferred deletion: tells its ancestors and leaves them
    virtual TElementoGPS* GetPersistentElem() const;  // the element whose file holds this one; may be itself
    virtual bool IsFile() const;
    virtual bool CanShowCloseX() const;
    virtual bool PermisoBorrarArchivo();

    // Painting, names
    virtual void Pinta_Elemento(IDCcoord& idc, TParamsSubTDib* sub, TTElementoGPS_Sels* sels);
    virtual void Hint_Elemento(THintElementoParams& p);
    virtual void Nom__Elemento(DString& texto);  // as the user sees it

    // Attachments. `indice` is a sub-object, -1 the element itself.
    virtual TContenedor* GetContenedor(int indice);
    virtual TContenedor* CreateContenedor(TElementoGPS* e);
    virtual void DeleteContenedor();

    // Files. The format follows from the name's extension; `opciones` are slash words, or null.
    virtual void Vacia();
    virtual bool GravateI(DString& error, TMonitorProc* m);  // under its own name
    virtual bool GravateComo(const TStringNomFitx& nom, DString& error, TMonitorProc* m,
                             const char* opciones);
    virtual bool Lee(const TStringNomFitx& nom, DString& error, TMonitorProc* m);
    virtual bool LeeEx(const TStringNomFitx& nom, DString& error, TMonitorProc* m, bool resumen,
                       const char* opciones);
    virtual bool GravaStream(TFicheroStreamElementoGPS& s);
    virtual bool LeeStream(TFicheroStreamElementoGPS& s);
    virtual bool Es_Vacio() const;
    virtual bool Valida(DString& error);  // its edited data may be accepted
    virtual TStringNomFitx Get_Nom_Guardar_Como() const;
    virtual TStringNomFitx GetFullPath() const;  // "file#element#child", "" without a file
    virtual void Cambia_Datums_Todo(int de, int a);

    // Fields
    virtual bool Retorna_Val_Campo_Global1(TEnumCampo campo, TValCampo& val, bool internacional,
                                           bool con_unidad);
    virtual bool Retorna_Val_Campo_Global2(TEnumCampo campo, TValCampo& val, TParamsRetValCampo& p);
    virtual bool Retorna_Val_Campo_Punto(TEnumCampo campo, int indice, TValCampo& val, TParamsRetValCampo& p);
    virtual TElementoGPS* Retorna_Val_Campo_Elemento(TEnumCampo campo);
    virtual bool AnyadeSubCampos(TCampos& campos, TEnumCampo campo);
    virtual void InflaSubCampos(TCampos& campos);
    virtual bool Retorna_Descripcion_Listas(DString& texto);
    virtual bool Pinta_Descripcion_Listas(IDC& idc, const TRectIG& r);
    virtual bool Pinta_TreeItem(IDC& idc, TRectIG& r);
    virtual bool PropsGotoParentOk();

    // Extent: these widen the rectangle, and answer false for an element without a place.
    virtual bool Incre_Extremos(TRectCoord& r);
    virtual bool Incre_Extremos2(TRectCoordProy& r);
    virtual double GetScaleMPixZooms() const;  // the best scale to show it, -1: any

    // Children
    virtual int Indice_Subobjeto(const TElementoGPS* e) const;
    virtual TElementoGPS* GetSubObjeto(int indice);
    virtual bool Clonate(TParamsClonate& p) const;
    virtual bool CanDoObtenHijos_Adv_Delayed();  // listing them may take long
    virtual int ObtenHijos_Adv(VectorP<TElementoGPS>& hijos, TObtenHijosParams* p);  // appends; the count
    virtual TElementoGPS* ObtenHijoSelect();
    virtual bool TieneHijos() const;

    virtual TDibIG* GetIcon(int& indice, TStringNomFitx& fichero);  // the element keeps the picture
    virtual bool NombreElemNatural() const;  // the name it was saved under is its own from then on
    virtual bool RequierePreguntarProy(const TStringNomFitx& nom) const;

    virtual void Obten_Campos_Props(TCampos& campos);
    virtual void Obten_Campos_Listas(TCampos& campos);
    virtual bool Campo_Global_Editable(TEnumCampo campo) const;
    virtual bool Campo_Global_Visible(TEnumCampo campo) const;
    virtual bool Modifica_Campo_Global2(TEnumCampo campo, TValCampo& val, DString& error);

    virtual int Tipo_Firma() const;  // 0: not signed
    virtual bool Cancela_Firma(int modo);

    virtual bool Desplaza_Orden_hijo(TElementoGPS* hijo, int pasos);  // 0: whether it can
    virtual bool Get_Lista_Campo(IDCcoord* idc, TEnumCampo campo, VectorP<TValCampo>& values);
    virtual bool Hay_Lista_Campo(TEnumCampo campo);
    virtual bool Get_DataField_List(TEnumCampo campo, TstringConfig*& setting, TstringConfigRtng*& profile);
    virtual TEnumTipoMagnitudes Magnitud_Campo(TEnumCampo campo) const;
    virtual int GetComandaCampo(TEnumCampo campo, DString& parameter);

    virtual bool Mantiene_Archivos_Abiertos(const TStringNomFitx& nom) const;
    virtual bool HideElement();
    virtual void VectorQ_ReAllocked();  // the element was moved to another address

    // Elements that go
    virtual void DesvinculaLink(TElementoGPS* e);  // the one linked with this
    virtual void Destroying(TElementoGPS* e);      // one below this: containers drop their references

    // Shown and loaded
    virtual bool Visible_Modificable();
    virtual void Visible_Modificado();
    virtual void Modifica_Visible(bool visible);
    virtual bool IsLoadChecked() const;
    virtual bool IsVisible();
    virtual bool Load_Modificable();
    virtual bool Load();
    virtual bool Refresh();
    virtual bool UnLoad();

    virtual void Set_Default_New_Name();
    virtual bool Busca_Elemento_GPS(const TElementoGPS& e) const;  // it is this one or lies below
    virtual bool SaveElement(TElementoGPS* e);                     // true: an ancestor has saved it
    virtual bool DeleteElement(TElementoGPS* e, int interactive);
    virtual TElementoGPS* LoadElement(TStringNomFitx& nom, TElementoGPS* e, const char* opciones,
                                      TElementoGPS* link);
    virtual TElementoGPS* Busca_Elemento_GPS_nom(const TStringNomFitx& nom);
    virtual bool IsReadOnlyElement(const TElementoGPS* e) const;

    virtual bool Punto_Interior(const TPuntoCoord& p, float radio);
    virtual bool Busca_Objetos_en(const TPuntoCoord& p, float radio, VectorP<TElementoGPS>& lista);
    virtual int Numero() const;
    virtual TElementoGPS* ElemN(int i);

    virtual bool CopyObjectToDevice(TElementoGPS& e, TElementoGPS& device);
    // appends
    virtual void Lista_Todos_Archivos(VectorS<TStringNomFitx>& main, VectorS<TStringNomFitx>& attachments);
    virtual int PuedeEmpilarPropUndo(TEnumCampo campo);  // undo keeps 0 nothing, 1 the field, 3 the parent

    // Changes. TeModifique marks the element and its ancestors, up to a read-only one.
    virtual void TeModifique(TeModifiqueParam* p = nullptr);
    virtual bool Modificado() const;
    virtual void TeGuarde();  // it has been saved
    virtual void Deselecciona();

    // Editing in the tree and on the map
    virtual int Dragable(int tipo, int indice);  // 0: no, 1: only a copy
    virtual bool Aceptas_Drag(TElementoGPS& e, bool copia);
    virtual bool Desplaza_a(TPuntoCoord& p, int indice, EMoveFlags flags);
    virtual bool Desplaza_Todo(const vector2D& metros, float altura, float giro, const TDifTemps& tiempo);
    virtual void Pinta_Drag(IDCcoord& idc, const TPointIG& p, int indice, int modo);
    virtual int Click_Edit(TPuntoCoord& p, long long& indice, TElementoGPS* model, DString& mensaje,
                           unsigned short keys);
    virtual bool Inserta_Hijo(TElementoGPS& hijo, TParamsInsertaHijo& p, DString& error);
    virtual bool Saca_Hijo(TElementoGPS& hijo);  // takes it out without deleting it
    virtual void Saca_Hijo_Destr(TElementoGPS& hijo);
    virtual bool Localiza_SubObjeto(const TPointIG& p, IDCcoord& idc, int& indice);
    virtual bool Elimina_SubObjeto(int indice);
    virtual TTipoObjetoGPS Tipo_Obj_Hijo() const;
    virtual int PuedeCopiarCortarPegarBorrar();  // 1 copy, 2 cut, 4 paste, 8 delete
    virtual bool PuedePredeterminar() const;
    virtual void Predeterminar();

    virtual bool LeeImagen(bool forzar, DString& error, TMonitorProc* m, const char* opciones);
    virtual bool GetProyeccion(TProyeccion& proyeccion);

    // Places. -1 is the element's own position.
    virtual TPuntoCoord* CoordPtr(int indice);
    virtual double Rumbo(int indice);
    // What a view that follows the element shows. rumbo in radians, -10: none; velocidad and zoom (pixels per
    // metre) -1: none. modo 3: the view is in 3D.
    virtual bool GetCoordsView(int modo, TPuntoCoord& p, float& rumbo, bool& withoutTurn, float& velocidad,
                               EPreferedPosView& pos, int ms, float& zoom);
    virtual void SetViewedPos(const TPuntoCoord& p);
    virtual bool GetCoordProximityCenter(TPuntoCoord& p);
    virtual bool GetCurrentBearing(float& rumbo);
    virtual void Post_DatosModificados(TElementoGPS* e);  // the windows are to show it anew

    // Menus
    virtual int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int indice);
    virtual bool SetMenuRaro(TVectorComandas& menu, const DString& title, const DString& opciones,
                             bool submenu) const;
    virtual bool Obten_Estado_Boton(int command, int& estado, int& aux, bool& activo, bool& marcado);

    virtual bool Color_Campo_en_Lista(TEnumCampo campo, TColorIG& background, TColorIG& texto);
    virtual TElementoGPS* CreaElementoToCopy(const char* opciones);  // one that can stand alone, or null
    virtual int BuscaPosHijo(const TElementoGPS* hijo) const;
    virtual TStringNomFitx GetPathIcons();
    virtual bool PintaPropiedad(IDC& idc, const TRectIG& r, TColorIG& background, TColorIG& ink,
                                TEnumCampo campo, TValCampo* val, bool withText);
    virtual bool HayPintaPropiedad(TEnumCampo campo);
    virtual bool PropiedadDeleteable(TEnumCampo campo);

    virtual bool BitsLoaded();  // the picture is in memory
    virtual bool OpenBits(DString& error, TMonitorProc* m, const char* opciones);
    virtual void CloseBits();

    virtual GroundHeights* Ground() const;  // the open elevation models of its document; may be null
    virtual void ApoyaSuelo(TAltServer& alturas, int* count);
    virtual bool Siguientes_Info(DString& texto, bool& hasPrevious, bool& hasNext);  // appends "3/7"
    virtual DString StrForComparations() const;
    virtual bool Asocia_Icono(const TDibIGyMask& icono, long long indice, const TPuntoCoord& p);
    virtual bool IsActiveElem(const TElementoGPS& e) const;
    virtual bool IsRadar();
    virtual void SortBy(TEnumCampo campo, int sentido, const TPuntoCoord* centro);
    virtual bool GetTitulo(DString& texto);
    virtual double GetHeightOnTreeView();  // in rows, -1: one
    virtual size_t MemoriaUsada();
    virtual bool GetElemTime(TTempsUTC& t);
    virtual bool SetElemTime(TTempsUTC& t, int modo);
    virtual TElementoGPS* GetPadre();
    virtual void SetPadre(TElementoGPS* e);
    virtual void Modifica_Campo_Global(TEnumCampo campo, int indice, const char* texto, double valor);

    TTipoObjetoGPS Tipo() const { return TTipoObjetoGPS(bits.tipo); }
    TElementoGPS* GetPadreTipo(TTipoObjetoGPS tipo);  // this one or the nearest ancestor of that kind
    TElementoGPS* GetMain();                          // the root
    TElementoGPS* Siguiente_Elem(int paso);  // 1, -1: the next or previous child of its parent, round
    bool SetNewNameAutoNumeric(const TStringNomFitx& patron);  // the first free name for its "%d"
    bool ChangeParent(TElementoGPS& nuevo);
    bool EsSoloLectura() const;                        // it or an ancestor
    bool Pregunta_Firma_Editable(bool changesPoints);  // asks before a signature is lost
    bool SavedOk();
    bool FreeToCopy() const;

    void Anyade_Submenu_SubItem_Conjunto(TVectorComandas& menu) const;
    static void AddSentToFriends(TVectorComandas& menu, TVectorComandas& share);
    static void Anyade_Command_Popup_SendTo(TVectorComandas& menu, TElementoGPS* e, TTipoObjetoGPS tipo);

    // Both sort the elements from `primero` to `ultimo`; -1: from the first, to the last.
    static void Ordena_Por_Nombre(VectorP<TElementoGPS>& lista, int primero = -1, int ultimo = -1);
    static void Ordena_Por_Visible_Nombre(VectorP<TElementoGPS>& lista, int primero = -1, int ultimo = -1);

    // A field's value as text, in the user's units unless p asks for the international ones.
    void Prepara_String_Campo(TEnumCampo campo, TValCampo& val, TParamsRetValCampo& p);
    static void Prepara_String_Campo_S(TEnumCampo campo, TValCampo& val, TParamsRetValCampo& p,
                                       TEnumTipoMagnitudes magnitud);
    bool GetValorStringCampo(TEnumCampo campo, TValCampo& val);  // the text of a value of the field's list
    void Obten_String_Campos(DString& texto, const TCampos& campos, bool abbreviated);
    void Pinta_Lista_Campos(IDC& idc, const TRectIG& r, const TCampos& campos);
};
