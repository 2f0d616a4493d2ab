unsigned checksum(unsigned rounds), sort(unsigned rounds), multiply_matrices(unsigned rounds), decode_picture(unsigned rounds);
