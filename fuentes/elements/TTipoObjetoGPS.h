#pragma once

// The kind of an element. The numbers stand in stored files and never change.
//
// Kinds marked "file" belong to no element: they only say what a file name promises.
enum TTipoObjetoGPS : int {
    OBJ_Ninguno = -1,  // no kind, or all kinds; an element stores it as OBJ_Otro
    OBJ_Track = 0,
    OBJ_Ruta = 1,
    OBJ_Baliza = 2,
    OBJ_Balizas = 3,  // waypoint file
    OBJ_Relieve = 6,  // elevation model shown as a map
    OBJ_Polilinea = 7,
    OBJ_Mapa = 8,
    OBJ_Cjto_Polilineas = 9,
    OBJ_Zona_Mapa = 10,
    OBJ_Movil = 12,  // mobile of the moving map
    OBJ_Polar = 13,
    OBJ_Libro_Vuelos = 14,
    OBJ_Texto = 15,        // file: text or web page
    OBJ_Tramo_Track = 17,  // section of a track
    OBJ_Capa = 18,         // vector layer
    OBJ_Espacio = 19,      // file: workspace
    OBJ_Mapa_Vectorial = 20,
    OBJ_Indice_Mapa = 21,  // map or elevation model of the map index
    OBJ_Simulador3D = 22,
    OBJ_Dem = 23,    // elevation model
    OBJ_Visor = 24,  // the map view's controller
    OBJ_Cjto_Mapas = 25,
    OBJ_Cjto_Tracks = 26,
    OBJ_Cjto_Balizas = 27,
    OBJ_Cjto_Rutas = 28,
    OBJ_Cjto_Relieves = 29,
    OBJ_Flota = 30,
    OBJ_Capas = 31,  // list of vector layers
    OBJ_Shape = 32,  // attributes of a shape
    OBJ_Punto_Track = 33,
    OBJ_Cjto_Fotos = 34,
    OBJ_Fotos = 35,  // photo folder
    OBJ_Foto = 36,
    OBJ_Video = 37,        // file
    OBJ_Libro_Fecha = 40,  // year or month of the log book
    OBJ_Libro_Vuelo = 41,  // flight of the log book
    OBJ_Dispositivos = 42,
    OBJ_Dispositivo = 43,  // storage element: device or folder
    OBJ_Objeto3D = 45,     // file
    OBJ_Rds = 46,          // file
    OBJ_Esquema_Import = 47,
    OBJ_Contenedor = 48,   // the attachments of an element
    OBJ_Intercambio = 49,  // file that may hold elements of any kind: GPX, KML, KMZ
    OBJ_Icono_Libreria = 50,
    OBJ_Multiple = 51,  // several selected elements
    OBJ_Carpeta = 53,   // data folder
    OBJ_Tile = 54,
    OBJ_Script = 58,    // file
    OBJ_Conjunto = 59,  // element set
    OBJ_Direccion = 60,
    OBJ_Crea_Mapas = 62,  // file: map-creation script
    OBJ_Quality = 63,     // file
    OBJ_Elem_Lista = 64,
    OBJ_Sonido = 65,  // file
    OBJ_Amigos = 67,
    OBJ_Amigo = 68,
    OBJ_Amigo_Mensaje = 69,
    OBJ_Amigo_Chat = 70,
    OBJ_FixSpeedcam = 71,  // speed-camera file on a device
    OBJ_Remoto = 72,
    OBJ_Adjunto = 73,   // attached file
    OBJ_Opciones = 74,  // options page
    OBJ_Lista_Tiles = 76,
    OBJ_Navigation_Preview = 77,
    OBJ_Cuenta = 78,  // online account
    OBJ_Otro = 255,   // placeholders and internal elements
};
