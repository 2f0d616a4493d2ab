/* Work of four kinds for the console's processor. Each gives a number that depends on all that it computed. */
#include <stddef.h>
#include <string.h>

#include "programs.h"

static unsigned char heap[4 << 20];
static size_t heap_end;

static void* allocate(size_t size)
{
    unsigned char* const block = heap + heap_end;
    heap_end += (size + 15) & ~(size_t)15;
    return heap_end <= sizeof heap ? block : NULL;
}
static void* reallocate(void* old, size_t old_size, size_t size)
{
    void* const block = allocate(size);
    return block && old ? memcpy(block, old, old_size < size ? old_size : size) : block;
}

#ifdef FREESTANDING
void* memcpy(void* to, const void* from, size_t size)
{
    unsigned char* target = to;
    const unsigned char* source = from;
    while (size--) *target++ = *source++;
    return to;
}
void* memmove(void* to, const void* from, size_t size)
{
    unsigned char* target = to;
    const unsigned char* source = from;
    if (target < source) return memcpy(to, from, size);
    while (size--) target[size] = source[size];
    return to;
}
void* memset(void* to, int value, size_t size)
{
    unsigned char* target = to;
    while (size--) *target++ = (unsigned char)value;
    return to;
}
int memcmp(const void* a, const void* b, size_t size)
{
    const unsigned char *x = a, *y = b;
    for (; size; --size, ++x, ++y)
        if (*x != *y) return *x - *y;
    return 0;
}
int abs(int value) { return value < 0 ? -value : value; }
#endif

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_STATIC
#define STBI_ONLY_PNG
#define STBI_NO_STDIO
#define STBI_NO_LINEAR
#define STBI_NO_HDR
#define STBI_NO_THREAD_LOCALS
#define STBI_NO_FAILURE_STRINGS
#define STBI_ASSERT(x)
#define STBI_MALLOC(size) allocate(size)
#define STBI_REALLOC_SIZED(block, old_size, size) reallocate(block, old_size, size)
#define STBI_FREE(block) ((void)(block))
#include <stb_image.h>

#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STB_IMAGE_WRITE_STATIC
#define STBI_WRITE_NO_STDIO
#define STBIW_ASSERT(x)
#define STBIW_MALLOC(size) allocate(size)
#define STBIW_REALLOC_SIZED(block, old_size, size) reallocate(block, old_size, size)
#define STBIW_FREE(block) ((void)(block))
#define STBIW_MEMMOVE memmove
#include <stb_image_write.h>

static unsigned next(unsigned* state) { return *state = *state * 1664525u + 1013904223u; }

unsigned checksum(unsigned rounds)
{
    static unsigned table[256];
    static unsigned char data[4096];
    unsigned random = 1, sum = ~0u;
    for (unsigned i = 0; i < 256; ++i) {
        table[i] = i;
        for (int bit = 0; bit < 8; ++bit) table[i] = table[i] >> 1 ^ (table[i] & 1 ? 0xEDB88320u : 0);
    }
    for (unsigned i = 0; i < sizeof data; ++i) data[i] = (unsigned char)(next(&random) >> 24);
    while (rounds--)
        for (unsigned i = 0; i < sizeof data; ++i) sum = sum >> 8 ^ table[(sum ^ data[i]) & 255];
    return ~sum;
}

static void sort_range(int* values, int first, int last)
{
    while (first < last) {
        const int middle = values[(first + last) / 2];
        int low = first, high = last;
        while (low <= high) {
            while (values[low] < middle) ++low;
            while (values[high] > middle) --high;
            if (low > high) break;
            const int other = values[low];
            values[low++] = values[high];
            values[high--] = other;
        }
        sort_range(values, first, high);
        first = low;
    }
}

unsigned sort(unsigned rounds)
{
    static int values[4096];
    const int count = sizeof values / sizeof *values;
    unsigned random = 1, sum = 0;
    while (rounds--) {
        for (int i = 0; i < count; ++i) values[i] = (int)next(&random);
        sort_range(values, 0, count - 1);
        for (int i = 0; i < count; ++i) sum = sum * 31 + (unsigned)values[i];
    }
    return sum;
}

unsigned multiply_matrices(unsigned rounds)
{
    static float a[16][16], b[16][16], product[16][16];
    unsigned random = 1, sum = 0;
    for (int i = 0; i < 16; ++i)
        for (int j = 0; j < 16; ++j) {
            a[i][j] = (float)(int)(next(&random) >> 8) / 16777216.0f;
            b[i][j] = (float)(int)(next(&random) >> 8) / 16777216.0f - 0.5f;
        }
    while (rounds--) {
        for (int i = 0; i < 16; ++i)
            for (int j = 0; j < 16; ++j) {
                float value = 0;
                for (int k = 0; k < 16; ++k) value += a[i][k] * b[k][j];
                product[i][j] = value;
            }
        for (int i = 0; i < 16; ++i)
            for (int j = 0; j < 16; ++j) a[i][j] = product[i][j] * 0.5f + 0.25f;
    }
    for (int i = 0; i < 16; ++i)
        for (int j = 0; j < 16; ++j) {
            unsigned bits;
            memcpy(&bits, &a[i][j], 4);
            sum = sum * 31 + bits;
        }
    return sum;
}

unsigned decode_picture(unsigned rounds)
{
    enum { width = 96, height = 64 };
    static unsigned char pixels[height][width][3];
    unsigned random = 1, sum = 0;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            pixels[y][x][0] = (unsigned char)(x * y >> 3);
            pixels[y][x][1] = (unsigned char)(x ^ y);
            pixels[y][x][2] = (unsigned char)(next(&random) >> 29);
        }
    heap_end = 0;
    int size = 0, w, h, channels;
    unsigned char* const file = stbi_write_png_to_mem(pixels[0][0], 3 * width, width, height, 3, &size);
    const size_t start = heap_end;
    while (rounds--) {
        heap_end = start;
        const unsigned char* const decoded = stbi_load_from_memory(file, size, &w, &h, &channels, 4);
        if (!decoded) return 0;
        for (int i = 0; i < w * h * 4; ++i) sum = sum * 31 + decoded[i];
    }
    return sum;
}
