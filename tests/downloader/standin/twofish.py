"""The cipher of the launch links and of what is said to the service, by libgcrypt."""
import ctypes
import ctypes.util
import os

TWOFISH, CBC, BLOCK, KEY_BYTES = 10, 3, 16, 32
library = ctypes.CDLL(ctypes.util.find_library("gcrypt"))
library.gcry_check_version(None)


def run(operation, key, start, data):
    handle = ctypes.c_void_p()
    key = key.encode()[:KEY_BYTES].ljust(KEY_BYTES, b"\0")
    for failure in (library.gcry_cipher_open(ctypes.byref(handle), TWOFISH, CBC, 0),
                    library.gcry_cipher_setkey(handle, key, ctypes.c_size_t(len(key))),
                    library.gcry_cipher_setiv(handle, start, ctypes.c_size_t(BLOCK))):
        assert not failure
    out = ctypes.create_string_buffer(len(data))
    sizes = ctypes.c_size_t(len(data))
    assert not operation(handle, out, sizes, data, sizes)
    library.gcry_cipher_close(handle)
    return out.raw


def encipher(key, data):
    start = os.urandom(BLOCK)
    return start + run(library.gcry_cipher_encrypt, key, start, data + b"\0" * (-len(data) % BLOCK))


def decipher(key, data):
    return run(library.gcry_cipher_decrypt, key, data[:BLOCK], data[BLOCK:]).rstrip(b"\0")
