// Pixels of the console's memory, as they lie in words. GPUs may see no more than 65,536 of them in a buffer that has a format.

int pixelBits(uint siz) { return 4 << siz; }
uint pixelWord(uint index, uint siz) { return index * pixelBits(siz) / 32; }
int pixelShift(uint index, uint siz) { return int(index * pixelBits(siz) % 32); }
